import { expect, test } from 'vitest';
import { dearestAndCheapest, triggerName } from './gift-preview.ts';

test.each([
  [[1, 5, 10, 100, 0, 0], [100, 10, 5], [1]],
  [
    [7, 3, 2, 9, 1, 4, 8],
    [9, 8, 7],
    [1, 2, 3],
  ],
  [[0, 0, 0, 0], [0, 0, 0], []],
])('of gifts for %j coins the best are %j, and %j for everybody', (coins, best, cheap) => {
  const { hl, sm } = dearestAndCheapest(
    coins.map((price) => ({ price })),
    ({ price }) => price,
  );
  expect(hl.map(({ price }) => price)).toEqual(best);
  expect(sm.map(({ price }) => price)).toEqual(cheap);
});

test.each([
  [{ type: 'like', every: 100 }, 'いいね 100回'],
  [{ type: 'like' }, 'いいね'],
  [{ type: 'chat', giftName: 'Rose' }, 'コメント'],
  [{ giftName: 'Rose' }, 'Rose'],
  [{}, 'ギフト'],
])('%j is called %s', (item, text) => {
  expect(triggerName(item).text).toBe(text);
});
