import type {
  AccountOverlaySettings,
  MyScreen,
  MyScreenAspect,
  MyScreenItem,
  MyScreenKind,
  RankBlock,
  Rankings,
} from '../records.ts';
import { cutText } from '../text.ts';
import { asList, asRecord, clamp } from '../values.ts';
import { RANKING, settingOf } from './overlay-settings.ts';

export const MY_SCREEN_SLOTS = 5;
const MY_SCREEN_KINDS: readonly MyScreenKind[] = ['gift', 'smartbar', 'rankGift', 'rankLike', 'rankComment'];
const MY_SCREEN_ASPECTS: readonly MyScreenAspect[] = ['9:16', '16:9'];

/** Whatever was stored or sent, complete and valid. */
export function normalizeAccountOverlaySettings(raw: unknown): AccountOverlaySettings {
  const source = asRecord(raw);
  return {
    rankings: normalizeRankings(source.rankings, source),
    myScreens: normalizeMyScreens(source.myScreens, source.myScreen),
    myScreenActive: Math.round(within(source.myScreenActive, 0, MY_SCREEN_SLOTS - 1, 0)),
  };
}

/**
 * `flat` is a record of the older form, with the gift ranking's settings among others at its top level. What it has
 * of them wins; the like and comment rankings take nothing from it.
 */
export function normalizeRankings(raw: unknown, flat?: unknown): Rankings {
  const { gift, like, comment } = asRecord(raw);
  return {
    gift: normalizeRankBlock({ ...asRecord(gift), ...asRecord(flat) }),
    like: normalizeRankBlock(like),
    comment: normalizeRankBlock(comment),
  };
}

/**
 * The ranking part of the overlay settings' table, read more strictly: a value of another type, such as a number
 * sent as text, gives the default.
 */
export function normalizeRankBlock(raw: unknown): RankBlock {
  const source = asRecord(raw);
  const block = Object.fromEntries(
    RANKING.map((row) => {
      const value = source[row.key];
      return [row.key, typeof value === typeof row.def ? settingOf(row, value) : row.def];
    }),
  );
  const { rankTitle } = source;
  return { ...block, rankTitle: typeof rankTitle === 'string' ? cutText(rankTitle, 40) : '' } as RankBlock;
}

/** `single` is the one layout of records from before there were five. It counts only while no list was ever stored. */
export function normalizeMyScreens(raw: unknown, single?: unknown): MyScreen[] {
  const screens = Array.isArray(raw) ? raw : [single];
  return Array.from({ length: MY_SCREEN_SLOTS }, (_, slot) => normalizeMyScreen(screens[slot]));
}

export function normalizeMyScreen(raw: unknown): MyScreen {
  const { aspect, items } = asRecord(raw);
  const byKind = new Map<MyScreenKind, MyScreenItem>();
  for (const item of asList(items)) {
    const { kind: rawKind, x, y, w, h, z, hidden, locked } = asRecord(item);
    const kind = MY_SCREEN_KINDS.find((known) => known === rawKind);
    if (!kind || byKind.has(kind)) continue;
    byKind.set(kind, {
      kind,
      x: within(x, -100, 100, 0),
      y: within(y, -100, 100, 0),
      w: within(w, 0, 100, 30),
      h: within(h, 0, 100, 20),
      z: Math.round(within(z, -999, 999, 0)),
      hidden: hidden === true,
      locked: locked === true,
    });
  }
  return { aspect: MY_SCREEN_ASPECTS.find((known) => known === aspect) ?? '9:16', items: [...byKind.values()] };
}

function within(value: unknown, min: number, max: number, fallback: number): number {
  return Number.isFinite(value) ? clamp(value as number, min, max) : fallback;
}
