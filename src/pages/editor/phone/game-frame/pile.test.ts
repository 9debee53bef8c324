/*
 * Checks the stacking rules of the stage: the list as it is read from the front, overlays put in
 * another order, the place of an added one, the names of awaited events and resizing. Items are
 * built from a string of ids, back to front, and results are mostly compared as such strings
 * again.
 */
import { expect, test } from 'vitest';
import type { FrameItem } from './layout.ts';
import { eventName, pileOf, reordered, scaled, withNew } from './pile.ts';

const box = { x: 0, y: 0, w: 100, h: 100 };
const items = (ids: string): readonly FrameItem[] => ids.split(' ').map((id) => ({ id, box }));
const ids = (list: readonly FrameItem[]) => list.map(({ id }) => id).join(' ');

test('the list shows the front first, with the buttons above all overlays and the game below them', () => {
  const { buttons, overlays, centre } = pileOf(items('a game btn:jump b stick c'));
  expect([ids(buttons), ids(overlays), ids(centre)]).toEqual(['stick btn:jump', 'c b a', 'game']);
});

test('overlays in another order stay between the game and its buttons', () => {
  const before = items('game d c b a btn:jump stick');
  expect(ids(reordered(before, items('b c a d')))).toBe('game d a c b btn:jump stick');
});

test('a new overlay lies just above the game, beside the one before it; around a picture it lies in front', () => {
  let now = items('game btn:jump');
  const places: string[] = [];
  for (const id of ['a', 'b', 'c', 'd', 'e']) {
    now = withNew(now, { id, qs: `?view=${id}` }, { behind: true });
    // The game is at index 0 and a new overlay goes in right after it, so index 1 holds the one
    // just added.
    const { x, y, w, h } = now[1]?.box ?? expect.fail();
    places.push(`${x} ${y} ${w} ${h}`);
  }
  expect(ids(now)).toBe('game e d c b a btn:jump');
  // The step is 20 times the number of overlays already there modulo 4, so the fifth one (4 % 4 =
  // 0) lands exactly where the first one did.
  expect(places).toEqual(['40 700 255 160', '60 680 255 160', '80 660 255 160', '100 640 255 160', '40 700 255 160']);

  const when = { on: 'gift', gift: '' };
  // Five overlays are there by now and 5 % 4 = 1, hence one step: x 60, y 680.
  const last = withNew(now, { id: 'f', qs: '?view=f' }, { when, behind: false }).at(-1);
  expect(last).toEqual({ id: 'f', qs: '?view=f', box: { x: 60, y: 680, w: 255, h: 160 }, when });
});

test.each([
  [{ on: 'gift', gift: 'donut' }, 'ドーナツ'],
  [{ on: 'gift' }, 'ほかのギフト'],
  [{ on: 'gift', gift: 'cat' }, 'ギフト'],
  [{ on: 'like' }, 'いいね'],
  [{ on: 'share' }, ''],
])('what an overlay waits for has a name: %o', (when, name) => {
  expect(eventName(when)).toBe(name);
});

test('a size that is changed keeps the middle', () => {
  const from = { x: 40, y: 700, w: 255, h: 160 };
  // The width grows from 255 to 510, so the left edge moves by (255 - 510) / 2 = -127.5, from 40
  // to -87.5.
  expect(scaled(from, 2)).toEqual({ x: -87.5, y: 620, w: 510, h: 320 });
  expect(scaled(from, 0.4)).toEqual({ x: 116.5, y: 748, w: 102, h: 64 });
});
