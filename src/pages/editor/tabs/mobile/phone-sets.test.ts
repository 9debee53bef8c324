import { expect, test } from 'vitest';
import type { WebSet } from '../../../../rules/editor/sets.ts';
import { dayText, firstSets, setWithoutGifts } from './phone-sets.ts';

const sets = [1, 2, 3, 4, 5, 6, 7, 8].map((id): WebSet => ({ id, name: `${id}`, actionCount: 0, active: id === 3 }));

test('the live set is always in the list, and takes nobody the place', () => {
  expect(firstSets(sets, 7).map(({ id }) => id)).toEqual([1, 2, 3, 4, 5, 7]);
  expect(firstSets(sets, 2).map(({ id }) => id)).toEqual([1, 2, 3, 4, 5, 6]);
});

test.each([
  ['2026-03-05 23:59:59', 'きょう'],
  ['2026-03-09 00:00:00', 'きょう'],
  ['2026-03-04 00:00:00', 'きのう'],
  ['2026-02-20 12:00:00', '13日前'],
  ['2026-02-19 12:00:00', '2/19'],
  ['', ''],
])('%j was %j', (time, text) => {
  expect(dayText(time, new Date(2026, 2, 5, 9))).toBe(text);
});

test('only a set that was just played and gets no gifts is warned of', () => {
  expect(setWithoutGifts(sets, 4, 3)?.id).toBe(3);
  // Nothing is live; it is the live one; it isn't in use any more; nothing was played.
  for (const [live, played] of [
    [null, 3],
    [3, 3],
    [4, 5],
    [4, null],
  ] as const) {
    expect(setWithoutGifts(sets, live, played)).toBeNull();
  }
});
