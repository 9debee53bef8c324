import type { MyScreenItem } from '../../../rules/records.ts';
import { clamp } from '../../../rules/values.ts';

/** Places and sizes while something is moved. All are percentages of the canvas. */
export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface Ground {
  /** Of the canvas on screen, in pixels. */
  width: number;
  height: number;
  /** What lies beside the moved one: it snaps to their edges. */
  others: readonly Box[];
  /** Nothing may stick out. Otherwise a part of it may, for its picture may begin further inside. */
  isWall: boolean;
}

const SNAP_PX = 6;
const LEAST_SIZE = 5;
/** At least so much stays on the canvas, so that it can be grabbed again. */
const LEAST_SEEN = 5;
const CANVAS = [0, 50, 100];

/** `x`, `y`: how far the hand has gone. */
export function moveBox(box: Box, { x, y }: Pick<Box, 'x' | 'y'>, ground: Ground): Box {
  const along = (start: number, size: number, pixels: number, edges: readonly number[]) => {
    const reach = (SNAP_PX / pixels) * 100;
    const ways = [...waysTo([...CANVAS, ...edges], start, start + size), 50 - (start + size / 2)];
    return start + shortest(ways, reach);
  };
  const { width, height, others } = ground;
  return putBox(
    box,
    {
      x: along(box.x + x, box.w, width, edgesAlong('x', others)),
      y: along(box.y + y, box.h, height, edgesAlong('y', others)),
    },
    ground,
  );
}

/** At a new place, or as near to it as it may lie. */
export function putBox(box: Box, { x, y }: Pick<Box, 'x' | 'y'>, { isWall }: Pick<Ground, 'isWall'>): Box {
  const along = (start: number, size: number) => {
    if (isWall) return tidy(clamp(start, 0, 100 - size));
    const seen = Math.min(size / 2, LEAST_SEEN);
    return tidy(clamp(start, Math.max(-100, seen - size), 100 - seen));
  };
  return { ...box, x: along(x, box.w), y: along(y, box.h) };
}

/**
 * The upper left corner stays, and the lower right one goes as far as the hand. `keepsShape`: only along the diagonal.
 */
export function resizeBox(
  box: Box,
  { x, y }: Pick<Box, 'x' | 'y'>,
  keepsShape: boolean,
  { width, height, others, isWall }: Ground,
): Box {
  const reachX = (SNAP_PX / width) * 100;
  const reachY = (SNAP_PX / height) * 100;
  const linesX = [...CANVAS, ...edgesAlong('x', others)];
  const linesY = [...CANVAS, ...edgesAlong('y', others)];
  const mostW = isWall ? 100 - box.x : 100;
  const mostH = isWall ? 100 - box.y : 100;
  if (!keepsShape) {
    const w = box.w + x + shortest(waysTo(linesX, box.x + box.w + x), reachX);
    const h = box.h + y + shortest(waysTo(linesY, box.y + box.h + y), reachY);
    return { ...box, w: tidy(clamp(w, LEAST_SIZE, mostW)), h: tidy(clamp(h, LEAST_SIZE, mostH)) };
  }
  const shape = box.h / box.w;
  const [diagonalX, diagonalY] = [box.w * width, box.h * height];
  const growth = (x * width * diagonalX + y * height * diagonalY) / (diagonalX ** 2 + diagonalY ** 2);
  const w = box.w * (1 + growth);
  const ways = [
    shortest(waysTo(linesX, box.x + w), reachX),
    shortest(waysTo(linesY, box.y + w * shape), reachY) / shape,
  ].filter((way) => way !== 0);
  const size = clamp(w + shortest(ways, Number.POSITIVE_INFINITY), LEAST_SIZE, Math.min(mostW, mostH / shape));
  return { ...box, w: tidy(size), h: tidy(size * shape) };
}

/** The lines that the box lies on now: why it holds there is to be seen. */
export function touchedLines(box: Box, others: readonly Box[]): { x: number[]; y: number[] } {
  const along = (start: number, size: number, edges: readonly number[]) => {
    const isAt = (line: number) => (place: number) => Math.abs(line - place) < 0.02;
    const lines = [...CANVAS, ...edges].filter((line) => [start, start + size].some(isAt(line)));
    return isAt(50)(start + size / 2) ? [...lines, 50] : lines;
  };
  return { x: along(box.x, box.w, edgesAlong('x', others)), y: along(box.y, box.h, edgesAlong('y', others)) };
}

/** From back to front. Those with the same number lie as they stand in the list. */
export function fromBack<Item extends Pick<MyScreenItem, 'z'>>(items: readonly Item[]): Item[] {
  return [...items].sort((a, b) => a.z - b.z);
}

function edgesAlong(axis: 'x' | 'y', boxes: readonly Box[]): number[] {
  return boxes.flatMap((box) => [box[axis], box[axis] + (axis === 'x' ? box.w : box.h)]);
}

function waysTo(lines: readonly number[], ...edges: readonly number[]): number[] {
  return edges.flatMap((edge) => lines.map((line) => line - edge));
}

/** 0 when none is within reach. */
function shortest(ways: readonly number[], reach: number): number {
  const [way = 0] = [...ways].sort((a, b) => Math.abs(a) - Math.abs(b));
  return Math.abs(way) <= reach ? way : 0;
}

/** Less than a pixel of the stream. */
function tidy(value: number): number {
  return Math.round(value * 100) / 100;
}
