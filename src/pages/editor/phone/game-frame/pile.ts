import { type Box, type FrameEvent, type FrameItem, isButton, isOverlay } from './layout.ts';
import type { ShelfEntry } from './shelf/index.ts';

/** What stands in front of what. */

/** Each is a live page on the phone's picture, and more of them are too much for it. */
export const MOST_OVERLAYS = 10;

/** An overlay can come only when something happens. */
export const EVENTS: readonly (readonly [label: string, when: FrameEvent])[] = [
  ['バラ', { on: 'gift', gift: 'rose' }],
  ['ドーナツ', { on: 'gift', gift: 'donut' }],
  ['ほかのギフト', { on: 'gift', gift: '' }],
  ['フォロー', { on: 'follow' }],
  ['コメント', { on: 'comment' }],
  ['いいね', { on: 'like' }],
];

/** Empty for one that this version doesn't know. */
export function eventName({ on, gift = '' }: FrameEvent): string {
  const known = EVENTS.find(([, when]) => when.on === on && (when.gift ?? gift) === gift);
  return known?.[0] ?? (on === 'gift' ? 'ギフト' : '');
}

/** As the streamer reads it: the front first. The game lies below all overlays, and its buttons above them. */
export function pileOf(shown: readonly FrameItem[]) {
  const fromFront = [...shown].reverse();
  return {
    buttons: fromFront.filter(isButton),
    overlays: fromFront.filter(isOverlay),
    centre: fromFront.filter(({ id }) => id === 'game'),
  };
}

/** `overlays`: all of them, the front first. */
export function reordered(items: readonly FrameItem[], overlays: readonly FrameItem[]): readonly FrameItem[] {
  return [...items.filter(({ id }) => id === 'game'), ...[...overlays].reverse(), ...items.filter(isButton)];
}

/** `behind`: all other overlays. Else it lies in front of everything. */
export function withNew(
  items: readonly FrameItem[],
  { id, qs }: Pick<ShelfEntry, 'id' | 'qs'>,
  { when, behind }: { when?: FrameEvent | undefined; behind: boolean },
): readonly FrameItem[] {
  // So that none lies just where the one before it does.
  const step = 20 * (items.filter(isOverlay).length % 4);
  const added = { id, qs, box: { x: 40 + step, y: 700 - step, w: 255, h: 160 }, ...(when && { when }) };
  const at = behind ? items.findIndex((item) => item.id === 'game') + 1 : items.length;
  return [...items.slice(0, at), added, ...items.slice(at)];
}

/** Around its middle. */
export function scaled({ x, y, w, h }: Box, by: number): Box {
  return { x: x + (w - w * by) / 2, y: y + (h - h * by) / 2, w: w * by, h: h * by };
}
