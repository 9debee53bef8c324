import { expect, test } from 'vitest';
import { moveBox, putBox, resizeBox } from './arrange.ts';

/** Six pixels are 1.5 % of its width and 0.75 % of its height. */
const ground = { width: 400, height: 800, others: [{ x: 52, y: 10, w: 40, h: 20 }], isWall: false };
const box = { x: 10, y: 40, w: 30, h: 20 };

test('a part follows the hand, and holds at the lines that it comes near to', () => {
  const places = [
    [5, 5],
    // The canvas's edge, and the other one's lower edge.
    [-9, -9.5],
    // Its right edge at the other's left one.
    [11.5, 0],
    // Its middle at the canvas's.
    [24, 0.5],
    // Near, but not near enough.
    [-8, 0],
  ].map(([x = 0, y = 0]) => {
    const moved = moveBox(box, { x, y }, ground);
    return [moved.x, moved.y];
  });
  expect(places).toEqual([
    [15, 45],
    [0, 30],
    [22, 40],
    [35, 40],
    [2, 40],
  ]);
});

test('a part can leave the canvas, but not so far that it is lost', () => {
  const at = (x: number, y: number, isWall = false, part = box) => {
    const put = putBox(part, { x, y }, { isWall });
    return [put.x, put.y];
  };
  expect(at(-90, 300)).toEqual([-25, 95]);
  expect(at(-90, 300, true)).toEqual([0, 80]);
  expect(at(0, -50, false, { ...box, h: 4 })).toEqual([0, -2]);
});

test('a part whose shape is known keeps it, whatever the hand does', () => {
  const size = (x: number, y: number, keepsShape: boolean, isWall = false) => {
    const { w, h } = resizeBox(box, { x, y }, keepsShape, { ...ground, others: [], isWall });
    return [w, h];
  };
  expect(size(3, 3, false)).toEqual([33, 23]);
  expect(size(-60, -60, false)).toEqual([5, 5]);
  expect(size(6, 4, true)).toEqual([36, 24]);
  // To the canvas's middle.
  expect(size(9.5, 6.3, true)).toEqual([40, 26.67]);
  expect(size(300, 300, true)).toEqual([100, 66.67]);
  expect(size(300, 300, true, true)).toEqual([90, 60]);
});
