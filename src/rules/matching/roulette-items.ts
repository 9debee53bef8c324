import type { Roulette, RouletteDisplay, RouletteItem, RouletteMode } from '../records.ts';
import { cutText, textOf } from '../text.ts';
import { asList, asRecord, clamp } from '../values.ts';

// These two bound what is stored; they are no rules of use.
export const ROULETTE_ITEMS_MAX = 50;
export const ROULETTE_ITEM_NAME_MAX = 40;

export function rouletteModeOf(value: unknown): RouletteMode {
  return value === 'items' ? 'items' : 'gifts';
}

export function rouletteDisplayOf(value: unknown): RouletteDisplay {
  return value === 'always' ? 'always' : 'spin';
}

/** The valid ones among the items that an editor, a share code or the member site sent, or that were stored as JSON. */
export function normalizeRouletteItems(raw: unknown): RouletteItem[] {
  const items: RouletteItem[] = [];
  for (const entry of asList(typeof raw === 'string' ? parseJson(raw) : raw)) {
    const { name: rawName, pct, image } = asRecord(entry);
    const name = cutText(textOf(rawName ?? '').trim(), ROULETTE_ITEM_NAME_MAX);
    if (!name) continue;
    items.push({ name, pct: chanceOf(pct), image: isStoredPicture(image) ? image : null });
    if (items.length === ROULETTE_ITEMS_MAX) break;
  }
  return items;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

function chanceOf(pct: unknown): number | null {
  const text = textOf(pct ?? '').trim();
  const chance = Number(text);
  if (!text || !Number.isFinite(chance)) return null;
  return Math.round(clamp(chance, 0, 100) * 10) / 10;
}

function isStoredPicture(image: unknown): image is string {
  return typeof image === 'string' && /^\/oi\/[0-9a-f]{64}\.[0-9a-z]{2,5}$/.test(image);
}

/**
 * Each item's chance in percent; together always 100. Items without a fixed chance share what the fixed ones leave.
 * Fixed chances that don't add up are scaled, for a roulette that can spin is better than one that can't.
 */
export function rouletteItemChances(items: readonly RouletteItem[]): number[] {
  const fixed = items.reduce((sum, item) => sum + (item.pct ?? 0), 0);
  const open = items.filter((item) => item.pct === null).length;
  const share = Math.max(0, 100 - fixed) / open;
  const weights = items.map((item) => item.pct ?? share);
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  return weights.map((weight) => (total > 0 ? (weight * 100) / total : 100 / items.length));
}

/** Names an item on the overlay board, where gift names stand otherwise: two items may have the same name. */
export function rouletteItemKey(rouletteId: number | string, index: number): string {
  return `__ri:${rouletteId}:${index}`;
}

/** The id in the keys of a roulette's items: the member site's overlays show the same spins. */
export function rouletteItemKeyId({ remoteId, id }: Pick<Roulette, 'remoteId' | 'id'>): string | number {
  return remoteId ?? id;
}
