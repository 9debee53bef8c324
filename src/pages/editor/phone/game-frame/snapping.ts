import { type Box, type FrameItem, isButton, STAGE } from './layout.ts';

/** Where a finger brings an item: it clicks into line with the stage and the others, by the parts of them that can be seen. */

/** Which part of an item's box is drawn, as parts of it. */
export type Fractions = Readonly<{ x: number; y: number; w: number; h: number }>;
export const WHOLE: Fractions = { x: 0, y: 0, w: 1, h: 1 };

/** The smallest part that holds both. */
export function union(one: Fractions, other: Fractions): Fractions {
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)];
  const w = Math.max(one.x + one.w, other.x + other.w) - x;
  return { x, y, w, h: Math.max(one.y + one.h, other.y + other.h) - y };
}

/** For a picture that is seen whole, in the middle of its box. `ratio`: its width by its height. */
export function pictureFit({ w, h }: Box, ratio: number): Fractions {
  const share = (ratio * h) / w;
  return share < 1
    ? { x: (1 - share) / 2, y: 0, w: share, h: 1 }
    : { x: 0, y: (1 - 1 / share) / 2, w: 1, h: 1 / share };
}

/** `sizes`: by its lower corner. */
export function dragged(item: FrameItem, way: { x: number; y: number }, { sizes }: { sizes: boolean }): Box {
  const { x, y, w, h } = item.box;
  if (!sizes) return { x: x + way.x, y: y + way.y, w, h };
  const more = isButton(item) ? { x: Math.max(way.x, way.y), y: Math.max(way.x, way.y) } : way;
  return { x, y, w: w + more.x, h: h + more.y };
}

type Axis = 'x' | 'y';
const LENGTH = { x: 'w', y: 'h' } as const;

export function visibleBox(box: Box, part: Fractions = WHOLE): Box {
  return { x: box.x + part.x * box.w, y: box.y + part.y * box.h, w: part.w * box.w, h: part.h * box.h };
}

export const isWithin = (box: Box, x: number, y: number) =>
  x >= box.x && y >= box.y && x <= box.x + box.w && y <= box.y + box.h;

const threeOf = (box: Box, axis: Axis) => [box[axis], box[axis] + box[LENGTH[axis]] / 2, box[axis] + box[LENGTH[axis]]];

/** `others`: what is seen of them. */
function linesOf(others: readonly Box[], axis: Axis): number[] {
  return [...threeOf({ x: 0, y: 0, ...STAGE }, axis), ...others.flatMap((box) => threeOf(box, axis))];
}

/** How far it is to the nearest line within reach. At equal distances the first one counts. */
function nearest(edges: readonly number[], lines: readonly number[], reach: number): number | null {
  let best: number | null = null;
  for (const edge of edges) {
    for (const line of lines) {
      const way = line - edge;
      if (Math.abs(way) <= reach && (best === null || Math.abs(way) < Math.abs(best))) best = way;
    }
  }
  return best;
}

export function snapMoved(box: Box, part: Fractions, others: readonly Box[], reach: number): Box {
  const seen = visibleBox(box, part);
  const way = (axis: Axis) => nearest(threeOf(seen, axis), linesOf(others, axis), reach) ?? 0;
  return { ...box, x: box.x + way('x'), y: box.y + way('y') };
}

/** Only the far edges: the near ones stay where they are. `alsoHigher`: its height is free. */
export function snapSized(
  box: Box,
  part: Fractions,
  others: readonly Box[],
  reach: number,
  { alsoHigher }: { alsoHigher: boolean },
): Box {
  const seen = visibleBox(box, part);
  const more = (axis: Axis) => {
    const share = part[axis] + part[LENGTH[axis]];
    const way = nearest([seen[axis] + seen[LENGTH[axis]]], linesOf(others, axis), reach);
    return way !== null && share > 0 ? way / share : 0;
  };
  return { ...box, w: box.w + more('x'), h: box.h + (alsoHigher ? more('y') : 0) };
}

/** Nearer than that it lies on the line: boxes have whole pixels. */
const ON_LINE = 0.6;

export type Lines = Readonly<Record<Axis, readonly number[]>>;

/** The lines that it lies on, to be drawn. `seen`: what is seen of it. */
export function linesUnder(seen: Box, others: readonly Box[]): Lines {
  const on = (axis: Axis) => {
    const lines = linesOf(others, axis);
    return [...new Set(threeOf(seen, axis).flatMap((edge) => lines.filter((line) => Math.abs(line - edge) < ON_LINE)))];
  };
  return { x: on('x'), y: on('y') };
}
