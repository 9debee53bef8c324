import { expect, test } from 'vitest';
import { pickRouletteItem, pickRouletteWinner, rouletteSeconds } from './roulette-spins.ts';

const items = (...chances: (number | null)[]) => chances.map((pct, i) => ({ name: `item ${i}`, pct, image: null }));

test.each([
  [[50, null, null], 0.4999, 0],
  [[50, null, null], 0.5, 1],
  [[50, null, null], 0.99999, 2],
  // Never one without a chance, neither first nor last.
  [[0, 100, 0], 0, 1],
  [[0, 100, 0], 0.999999999999, 1],
  // The chances of these add up to a little less than 100.
  [Array(37).fill(null), 1 - 2 ** -53, 36],
])('of items with the chances %j a draw of %d picks number %i', (chances, draw, index) => {
  expect(pickRouletteItem(items(...chances), () => draw)).toEqual({ index, name: `item ${index}` });
});

test('a gift that is listed twice is not twice as likely', () => {
  const eligible = ['Rose', 'Lion'];
  const pick = (draw: number) => pickRouletteWinner(['Rose', '', 'Rose', 'Lion'], () => draw);
  expect(pick(0.49)).toEqual({ eligible, resultGiftName: 'Rose' });
  expect(pick(0.5)).toEqual({ eligible, resultGiftName: 'Lion' });
});

test('nothing to win, no winner', () => {
  expect(pickRouletteItem([], () => 0)).toBeNull();
  expect(pickRouletteWinner([], () => 0)).toBeNull();
});

test.each([
  [undefined, 15],
  [0, 15],
  ['soon', 15],
  [3, 5],
  [45, 30],
  [12.9, 12],
  [' 20s', 20],
])('a spin of %j lasts %i seconds', (stored, seconds) => {
  expect(rouletteSeconds(stored)).toBe(seconds);
});
