import { expect, test } from 'vitest';
import {
  allowedBox,
  type FrameShape,
  itemsOf,
  newLayout,
  orientationOf,
  overlayQuery,
  shapeOfGame,
  storedItems,
} from './layout.ts';
import { linesUnder, pictureFit, snapMoved, snapSized, visibleBox, WHOLE } from './snapping.ts';

const corvimesh = shapeOfGame('corvimesh') as FrameShape;
const quillhop = shapeOfGame('quillhop') as FrameShape;
const places = (items: ReturnType<typeof itemsOf>) => items.map(({ id, box: { x, y, w, h } }) => [id, x, y, w, h]);

test('overlays get the places of the layout, and later ones step up from the corner', () => {
  const overlays = ['a', 'b', 'c', 'd'].map((id) => ({ id, qs: `?view=${id}` }));
  expect(places(newLayout({ frType: 'mid' }, corvimesh, overlays))).toEqual([
    ['game', 0, 330, 540, 304],
    ['a', 20, 50, 500, 260],
    ['b', 20, 650, 290, 110],
    ['c', 20, 760, 220, 120],
    ['d', 40, 740, 220, 120],
    ['btn:jump', 409, 835, 97, 97],
    ['stick', 30, 800, 140, 140],
  ]);
});

test('what can be drawn of a stored layout is, with all that a newer version has put there', () => {
  const timer = { id: 'timer', qs: '?view=timer', box: { x: 5000, y: 1, w: 200, h: 90 }, sparkles: true };
  const broken = [
    null,
    'game',
    { id: 'text', box: 'left' },
    { id: 'flat', box: { x: 0, y: 0, w: 0, h: 5 } },
    { box: {} },
  ];
  const game = { id: 'game', box: { x: 0, y: 40, w: 540, h: 304 } };
  const values = { frItems: [...broken, game, timer, timer] };
  expect(itemsOf(values, corvimesh)).toEqual([game, timer]);
  expect(storedItems(values, [game])).toEqual([game, ...broken.slice(2)]);
  const nowhere = [{ id: 'game', box: 'left' }, timer];
  expect(itemsOf({ frItems: nowhere }, corvimesh)).toEqual([game, timer]);
  // Upright games have their own place, whatever is stored.
  expect(itemsOf({ frItems: [game] }, quillhop)).toEqual([{ id: 'game', box: { x: 0, y: 0, w: 540, h: 960 } }]);
  for (const frItems of [undefined, [], 'x', [timer]]) {
    expect(itemsOf({ frItems }, corvimesh).map(({ id }) => id)).toEqual(['game', 'btn:jump', 'stick']);
  }
});

test.each([
  ['?view=timer', '?view=timer'],
  ['/../../store/show/7', ''],
  [7, ''],
])('an item that names its page as %j shows "%s"', (qs, query) => {
  expect(overlayQuery({ qs: qs as string })).toBe(query);
});

test.each([
  ['game', { w: 540 }, { w: 540, h: 304 }],
  ['game', { w: 2000 }, { w: 900, h: 506 }],
  ['btn:jump', { w: 20, h: 300 }, { w: 70, h: 70 }],
  ['timer', { w: 10, h: 9999 }, { w: 80, h: 1920 }],
  ['timer', { x: -999, y: 999 }, { x: -60, y: 920 }],
  ['timer', { x: 142.5, y: -10.5 }, { x: 143, y: -10 }],
])('%s of %j becomes %j', (id, wanted, allowed) => {
  expect(allowedBox({ id }, { x: 0, y: 0, w: 100, h: 60, ...wanted }, {}, corvimesh)).toMatchObject(allowed);
});

test('a picture that is seen whole fills its box across or down', () => {
  expect(pictureFit({ x: 5, y: 5, w: 400, h: 100 }, 2)).toEqual({ x: 0.25, y: 0, w: 0.5, h: 1 });
  expect(pictureFit({ x: 5, y: 5, w: 200, h: 400 }, 2)).toEqual({ x: 0, y: 0.375, w: 1, h: 0.25 });
});

test('a game stands as it was turned, if it can stand so', () => {
  expect(orientationOf({ frOri: 'v' }, corvimesh)).toBe('v');
  expect(orientationOf({ frOri: 'v43' }, corvimesh)).toBe('h');
  expect(orientationOf({ frOri: 'h' }, quillhop)).toBe('v');
});

test('what is seen of an item clicks into line, and the lines are told', () => {
  const box = { x: 140, y: 300, w: 255, h: 100 };
  const moved = snapMoved(box, WHOLE, [], 9);
  expect(moved.x).toBe(142.5);
  expect(linesUnder(visibleBox({ ...moved, x: 143 }), [])).toEqual({ x: [270], y: [] });
  // Only its lower half is drawn.
  const half = { x: 0, y: 0.5, w: 1, h: 0.5 };
  expect(snapMoved({ ...box, y: 425 }, half, [], 9).y).toBe(430);
  const neighbour = { x: 0, y: 0, w: 400, h: 100 };
  expect(snapSized(box, half, [neighbour], 9, { alsoHigher: true }).w).toBe(260);
  expect(snapSized({ ...box, h: 176 }, half, [], 9, { alsoHigher: true }).h).toBe(180);
});
