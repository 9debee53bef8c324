import type { MyScreen, MyScreenAspect, MyScreenItem, MyScreenKind } from '../records.ts';
import { asList, asRecord, clamp } from '../values.ts';

export const MY_SCREEN_SLOTS = 5;
/** In pixels of the stream. Parts have places and sizes in percent of it. */
export const MY_SCREEN_SIZE: Readonly<Record<MyScreenAspect, { width: number; height: number }>> = {
  '9:16': { width: 1080, height: 1920 },
  '16:9': { width: 1920, height: 1080 },
};
/** The parts that this program has itself. The member site has more. */
const OWN_KINDS: readonly MyScreenKind[] = ['gift', 'smartbar', 'rankGift', 'rankLike', 'rankComment'];

/** `single` is the one layout of records from before there were five. It counts only while no list was ever stored. */
export function normalizeMyScreens(raw: unknown, single?: unknown): MyScreen[] {
  const screens = Array.isArray(raw) ? raw : [single];
  return Array.from({ length: MY_SCREEN_SLOTS }, (_, slot) => normalizeMyScreen(screens[slot]));
}

export function normalizeMyScreen(raw: unknown): MyScreen {
  const { aspect, items } = asRecord(raw);
  const byKind = new Map<MyScreenKind, MyScreenItem>();
  for (const item of asList(items)) {
    const kind = OWN_KINDS.find((known) => known === asRecord(item).kind);
    if (kind && !byKind.has(kind)) byKind.set(kind, normalizeMyScreenItem(kind, item));
  }
  return { aspect: normalizeAspect(aspect), items: [...byKind.values()] };
}

export function normalizeMyScreenItem<Kind extends string>(kind: Kind, raw: unknown): MyScreenItem<Kind> {
  const { x, y, w, h, z, hidden, locked } = asRecord(raw);
  return {
    kind,
    x: within(x, -100, 100, 0),
    y: within(y, -100, 100, 0),
    w: within(w, 0, 100, 30),
    h: within(h, 0, 100, 20),
    z: Math.round(within(z, -999, 999, 0)),
    hidden: hidden === true,
    locked: locked === true,
  };
}

export function normalizeAspect(raw: unknown): MyScreenAspect {
  return raw === '16:9' ? raw : '9:16';
}

/** The position of the layout that is on stream. */
export function normalizeMyScreenActive(raw: unknown): number {
  return Math.round(within(raw, 0, MY_SCREEN_SLOTS - 1, 0));
}

function within(value: unknown, min: number, max: number, fallback: number): number {
  return Number.isFinite(value) ? clamp(value as number, min, max) : fallback;
}
