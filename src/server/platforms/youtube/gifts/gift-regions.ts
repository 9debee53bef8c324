import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { errorText } from '../../../../common/error-text.ts';
import { readJson } from '../../../../common/read-json.ts';
import { replaceFile } from '../../../../common/write-file.ts';
import { textOf } from '../../../../rules/text.ts';
import { asRecord, clamp, countOf, numberOr } from '../../../../rules/values.ts';

/** In which countries each gift was seen, and how often. */
export interface GiftRegions {
  /** Notes a sighting at once; the file has it within seconds. A refusal changes nothing. */
  observeRegion(
    region: string,
    gift: { name?: string; asset?: string },
    count?: unknown,
  ): { ok: true; key: string; region: string } | { ok: false; why: string };
  regionKeyCount(): number;
  observationsSnapshot(): Record<string, Sightings>;
  /** Writes at once what is not in the file yet. */
  flushRegions(): Promise<void>;
}

/** By region. */
type Sightings = Record<string, { last_seen: string; seen_count: number }>;

export const REGIONS_MAX_KEYS = 3000;
export const REGIONS_MAX_PER_KEY = 60;
const REGION_SAVE_DELAY_MS = 5000;
const MOST_AT_ONCE = 10_000;

/** `codesOf`: the regions under one of the keys that `obsKey` gives, the earliest first. */
export function createGiftRegions(file: string): GiftRegions & { codesOf(key: string): string[] } {
  const stored = readJson(file);
  const observations = new Map<string, Sightings>(
    Object.entries(asRecord(stored.observations)).map(([key, seen]) => [key, { ...asRecord(seen) } as Sightings]),
  );
  let updatedAt = textOf(stored.updatedAt ?? '');
  let isChanged = false;

  async function flushRegions() {
    if (!isChanged) return;
    isChanged = false;
    try {
      writeGifts(file, { updatedAt, observations: Object.fromEntries(observations) });
    } catch (error) {
      console.warn('[youtube-gift-catalog] 国の記録を書けませんでした:', errorText(error));
    }
  }

  function scheduleSave() {
    if (isChanged) return;
    isChanged = true;
    setTimeout(flushRegions, REGION_SAVE_DELAY_MS).unref();
  }

  return {
    observeRegion(regionName, { name = '', asset = '' }, count) {
      const region = normRegion(regionName);
      if (!region) return { ok: false, why: '国コードが2文字の英字でない' };
      const key = obsKey(name, asset);
      if (!key) return { ok: false, why: '名前も絵のファイル名も無い' };

      const keys = [...new Set([key, obsKey(name, '') || key])];
      const added = keys.filter((one) => !observations.has(one)).length;
      if (added > 0 && observations.size + added > REGIONS_MAX_KEYS) {
        return { ok: false, why: `ギフトの種類が上限（${REGIONS_MAX_KEYS}）に達している` };
      }
      const isFull = (seen: Sightings = {}) => !seen[region] && Object.keys(seen).length >= REGIONS_MAX_PER_KEY;
      if (keys.some((one) => isFull(observations.get(one)))) {
        return { ok: false, why: `国の数が上限（${REGIONS_MAX_PER_KEY}）に達している` };
      }

      const last_seen = new Date().toISOString();
      const more = clamp(Math.round(countOf(count)), 1, MOST_AT_ONCE);
      for (const one of keys) {
        const seen = observations.get(one) ?? {};
        seen[region] = { last_seen, seen_count: numberOr(seen[region]?.seen_count, 0) + more };
        observations.set(one, seen);
      }
      updatedAt = last_seen.slice(0, 10);
      scheduleSave();
      return { ok: true, key, region };
    },
    regionKeyCount: () => observations.size,
    observationsSnapshot: () => structuredClone(Object.fromEntries(observations)),
    flushRegions,
    codesOf: (key) => Object.keys(observations.get(key) ?? {}),
  };
}

/** The two letters of a country in capitals; empty for anything else. */
export function normRegion(region: string): string {
  const code = region.trim().toUpperCase();
  return /^[A-Z]{2}$/.test(code) ? code : '';
}

/** By the picture where there is one: gifts of one name can be different gifts. */
export function obsKey(name: string, asset: string): string {
  if (asset.trim()) return `asset:${asset.trim().toLowerCase().slice(0, 80)}`;
  return name.trim() && `name:${name.trim().toLowerCase().slice(0, 60)}`;
}

/** The settings can name any place. */
export function writeGifts(path: string, content: object): void {
  mkdirSync(dirname(path), { recursive: true });
  replaceFile(path, `${JSON.stringify(content, null, 1)}\n`);
}
