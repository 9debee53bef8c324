import { MY_SCREEN_SIZE } from '../../../rules/overlay/my-screen.ts';
import type { MyScreenAspect } from '../../../rules/records.ts';
import type { Part } from './kinds.ts';

/**
 * How high each kind of part is by its width, as a page of it has said last. Until then, what the program's own are in
 * their first looks.
 */
const shapes = new Map([
  ['gift', 117 / 754],
  ['smartbar', 150 / 1920],
  ['rankGift', 361 / 320],
  ['rankLike', 361 / 320],
  ['rankComment', 361 / 320],
]);

export function learnShape(kind: string, width: number, height: number): void {
  shapes.set(kind, height / width);
}

/** Its page says how high it is. */
export function hasShape(kind: string): boolean {
  return shapes.has(kind);
}

/** In percent of the canvas. Null for a part that is as high as it was made. */
export function heightOf({ kind, w }: Pick<Part, 'kind' | 'w'>, aspect: MyScreenAspect): number | null {
  const shape = shapes.get(kind);
  const { width, height } = MY_SCREEN_SIZE[aspect];
  return shape === undefined ? null : (w * width * shape) / height;
}
