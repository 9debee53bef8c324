import { expect, test } from 'vitest';
import { normalizeRouletteItems, rouletteItemChances } from './roulette-items.ts';

const PICTURE = `/oi/${'0a'.repeat(32)}.webp`;

test('stored items keep what is valid', () => {
  const stored = [
    { name: '  Dance ', pct: '12.34', image: PICTURE },
    { name: `${'x'.repeat(39)}🎁`, pct: 12.35, image: `https://example.com${PICTURE}` },
    { name: ' ', pct: 5 },
    { name: { toString: 1 }, pct: -5 },
    null,
    { name: 7, pct: 150, image: PICTURE.toUpperCase() },
    { name: 'open', pct: ' ' },
    { name: 'also open', pct: 'half' },
  ];
  const items = normalizeRouletteItems(stored);
  expect(items).toEqual([
    { name: 'Dance', pct: 12.3, image: PICTURE },
    { name: 'x'.repeat(39), pct: 12.4, image: null },
    { name: '[object]', pct: 0, image: null },
    { name: '7', pct: 100, image: null },
    { name: 'open', pct: null, image: null },
    { name: 'also open', pct: null, image: null },
  ]);
  expect(normalizeRouletteItems(JSON.stringify(items))).toEqual(items);
  expect(normalizeRouletteItems(Array(60).fill({ name: 'x' }))).toHaveLength(50);
  for (const nothing of ['[{', '{}', null, {}]) expect(normalizeRouletteItems(nothing)).toEqual([]);
});

test.each([
  [[], []],
  [[null], [100]],
  [
    [50, null, null],
    [50, 25, 25],
  ],
  [
    [80, 40],
    [66.67, 33.33],
  ],
  [
    [80, 40, null],
    [66.67, 33.33, 0],
  ],
  [
    [20, 30],
    [40, 60],
  ],
  [
    [0, 0],
    [50, 50],
  ],
])('fixed chances of %j spin with %j', (fixed, chances) => {
  const items = fixed.map((pct) => ({ name: 'x', pct, image: null }));
  expect(rouletteItemChances(items).map((chance) => Math.round(chance * 100) / 100)).toEqual(chances);
});
