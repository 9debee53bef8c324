import { expect, test, vi } from 'vitest';

vi.stubGlobal('window', {});
const { lineOf } = await import('./trigger-line.ts');

test.each([
  ['gift', { giftMode: 'coin', coinMode: 'cumulative', threshold: 5000, repeat: 'once' }, '累計5000(1回)'],
  ['gift', { giftMode: 'coin', coinMode: 'cumulative', threshold: null }, '累計?'],
  ['gift', { giftMode: 'coin', min: 10, max: 99 }, '単価10〜99'],
  ['gift', { giftMode: 'coin', coinMode: 'unit_range', min: null, max: '99' }, '単価〜99'],
  ['gift', { giftMode: 'coin', min: 0 }, '単価0〜'],
  ['gift', { giftMode: 'coin', min: '', max: null }, '単価全ギフト'],
  ['gift', { giftName: 'Rose', min: 5 }, 'Rose'],
  ['like', { giftMode: 'coin', mode: 'total', count: 500 }, '累計 500いいね'],
  ['poll', {}, ''],
])('%s %o is said as "%s"', (triggerType, triggerData, text) => {
  expect(lineOf({ triggerType, triggerData }).text).toBe(text);
});
