import { expect, test } from 'vitest';
import { COIN_GOLD, coinTierColor } from './coin-tiers.ts';

test('an amount has the colour of the highest tier that it reaches, else gold', () => {
  expect([0, 1, 99, 100, 9999, 10_000, 1_000_000].map((amount) => coinTierColor('bits', amount))).toEqual([
    COIN_GOLD,
    '#8f9297',
    '#8f9297',
    '#9146ff',
    '#2f6fe0',
    '#e03a2f',
    '#e03a2f',
  ]);
  expect([coinTierColor('superchat', 99), coinTierColor('tiktok', 5000), coinTierColor('bits', null)]).toEqual([
    COIN_GOLD,
    COIN_GOLD,
    COIN_GOLD,
  ]);
});
