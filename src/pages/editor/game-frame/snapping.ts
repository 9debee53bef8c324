import { type Box, STAGE } from './layout.ts';

/** Items click into line with the stage and with each other, by the parts of them that can be seen. */

/** Which part of an item's box is drawn, as parts of it. */
export type Fractions = Readonly<{ x: number; y: number; w: number; h: number }>;
export const WHOLE: Fractions = { x: 0, y: 0, w: 1, h: 1 };

type Axis = 'x' | 'y';
const LENGTH = { x: 'w', y: 'h' } as const;

export function visibleBox(box: Box, part: Fractions = WHOLE): Box {
  return { x: box.x + part.x * box.w, y: box.y + part.y * box.h, w: part.w * box.w, h: part.h * box.h };
}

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

/** The lines that it lies on, to be drawn. `seen`: what is seen of it. */
export function linesUnder(seen: Box, others: readonly Box[]): Readonly<Record<Axis, readonly number[]>> {
  const on = (axis: Axis) => {
    const lines = linesOf(others, axis);
    return [...new Set(threeOf(seen, axis).flatMap((edge) => lines.filter((line) => Math.abs(line - edge) < ON_LINE)))];
  };
  return { x: on('x'), y: on('y') };
}
