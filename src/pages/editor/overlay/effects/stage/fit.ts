import { MY_SCREEN_SIZE } from '../../../../../rules/overlay/my-screen.ts';
import type { MyScreenAspect } from '../../../../../rules/records.ts';
import { type EffectItem, type Frame, FULL, type StoredItem } from '../records/effect.ts';
import { changeItem, edited, opened } from '../records/opened.ts';
import { say } from '../records/requests.ts';
import { mediumOf } from '../records/words.ts';
import { type Size, sizeOf } from './medium-size.ts';
import { aspectOfMyScreen } from './my-layout.ts';

/** Gives frames the shape of what is in them. One that the streamer has moved is left alone. */

/** The largest frame of this shape, in the middle of the screen. */
export function fittedFrame(aspect: MyScreenAspect, medium: Size): Frame {
  const screen = MY_SCREEN_SIZE[aspect];
  const share = (medium.width / medium.height) * (screen.height / screen.width);
  const [w, h] = share > 1 ? [100, 100 / share] : [100 * share, 100];
  return tidyFrame({ x: (100 - w) / 2, y: (100 - h) / 2, w, h });
}

export function tidyFrame({ x, y, w, h }: Frame): Frame {
  const tidy = (value: number) => Math.round(value * 10) / 10;
  return { x: tidy(x), y: tidy(y), w: tidy(w), h: tidy(h) };
}

export function hasFrame({ kind }: Pick<EffectItem, 'kind'>): boolean {
  return kind === 'video' || kind === 'image';
}

/** Nobody has moved it since it was given its shape, on whichever screen was on stream then. */
function isUntouched(medium: Size, rect?: Frame): boolean {
  const aspects = Object.keys(MY_SCREEN_SIZE) as MyScreenAspect[];
  return [FULL, ...aspects.map((aspect) => fittedFrame(aspect, medium))].some((frame) => isSameFrame(frame, rect));
}

/** Only such frames can be what a medium was given: they fill the screen from side to side, and stand in its middle. */
export function isInMiddle({ x, y, w, h }: Frame = FULL): boolean {
  const isCentred = (start: number, size: number) => Math.abs(2 * start + size - 100) < 0.3;
  return Math.max(w, h) === 100 && isCentred(x, w) && isCentred(y, h);
}

/** For another screen. The same item when its frame stays as it is. */
export function withFittedFrame<Item extends StoredItem>(item: Item, aspect: MyScreenAspect, medium?: Size): Item {
  if (!medium || !hasFrame(item) || !isUntouched(medium, item.rect)) return item;
  const rect = fittedFrame(aspect, medium);
  return isSameFrame(rect, item.rect) ? item : { ...item, rect };
}

function isSameFrame({ x, y, w, h }: Frame, rect = FULL): boolean {
  return rect.x === x && rect.y === y && rect.w === w && rect.h === h;
}

const FITTED = '枠を素材の形に合わせました';

/** After an item's medium has changed. `former`: the item before that, whose frame may have the shape of the last one. */
export async function fitFrame(key: number, former?: EffectItem): Promise<void> {
  const size = former && isInMiddle(former.rect) ? await sizeOf(former) : null;
  const given = size && isUntouched(size, former?.rect) ? former?.rect : FULL;
  if ((await fitOne(key, given)) === 'fitted') say(FITTED);
}

/** The streamer wants its first shape back. */
export async function resetFrame(key: number): Promise<void> {
  const result = await fitOne(key, null);
  if (result !== 'left') say(result === 'unknown' ? '素材の大きさを読めませんでした。' : FITTED);
}

/** After a ready-made set has come into the open effect. */
export async function fitAll(): Promise<void> {
  const items = edited.peek()?.items ?? [];
  const results = await Promise.all(items.map(({ key }) => fitOne(key)));
  if (results.includes('fitted')) say(FITTED);
}

/**
 * "same": it had that shape. "unknown": nobody can say what shape the medium has. `given`: the frame that nobody has chosen;
 * another one is left alone. Null for any.
 */
async function fitOne(key: number, given: Frame | null = FULL): Promise<'fitted' | 'same' | 'unknown' | 'left'> {
  const effect = opened.peek();
  const find = () => edited.peek()?.items.find((item) => item.key === key);
  const isFree = (item?: EffectItem): item is EffectItem =>
    item !== undefined && hasFrame(item) && (!given || isSameFrame(given, item.rect));
  const item = find();
  if (!isFree(item)) return 'left';
  const address = mediumOf(item);
  const [aspect, size] = await Promise.all([aspectOfMyScreen(), sizeOf(item)]);
  const now = find();
  // It may have been moved, or have another medium by then.
  if (!aspect || opened.peek() !== effect || !isFree(now) || mediumOf(now) !== address) return 'left';
  if (!size) {
    // The next medium gives it a shape.
    if (given && !address && !isSameFrame(FULL, given)) changeItem(key, { rect: FULL });
    return 'unknown';
  }
  const rect = fittedFrame(aspect, size);
  if (isSameFrame(rect, now.rect)) return 'same';
  changeItem(key, { rect });
  return 'fitted';
}
