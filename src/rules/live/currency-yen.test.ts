import { expect, test } from 'vitest';
import { amountOfText, currencyOfText, toYen, YEN_PER } from './currency-yen.ts';

test.each([
  ['$5.00', 'USD', 750, '$5.00 → 約750円'],
  ['￥1,600', 'JPY', 1600, ''],
  ['CA$10.00', 'CAD', 1080, 'CA$10.00 → 約1,080円'],
  ['US$3.00', 'USD', 450, 'US$3.00 → 約450円'],
  ['CN¥100', 'CNY', 2100, 'CN¥100 → 約2,100円'],
  ['PHP 100.00', 'PHP', 260, 'PHP 100.00 → 約260円'],
  ['CHF 5.00', 'CHF', 875, 'CHF 5.00 → 約875円'],
  ['₩10,000', 'KRW', 1100, '₩10,000 → 約1,100円'],
  ['PYG 50,000', 'PYG', 950, 'PYG 50,000 → 約950円'],
  ['1.234,50 €', 'EUR', 203_693, '1.234,50 € → 約203,693円'],
  ['$0.41', 'USD', 62, '$0.41 → 約62円'],
  ['KZT 500', 'KZT', 500, 'KZT 500＝換算できない通貨（そのままの数で数えます）'],
  ['500', '', 500, ''],
  ['', '', 0, ''],
])('%s counts as yen', (text, currency, yen, note) => {
  expect(currencyOfText(text)).toBe(currency);
  expect(toYen(amountOfText(text), currency, text)).toEqual({
    yen,
    note,
    converted: currency in YEN_PER && currency !== 'JPY',
    known: currency in YEN_PER,
  });
});

test('an amount is read as it is written, and what is no number counts nothing', () => {
  expect(['5,00 €', '$1,234.56', '1,5', '1.234', '1.2.3', 'free'].map(amountOfText)).toEqual([
    5, 1234.56, 15, 1.234, 0, 0,
  ]);
  expect(toYen(undefined, 'usd', '')).toMatchObject({ yen: 0, note: 'USD 0 → 約0円' });
  expect(toYen(2, 'usd', '')).toMatchObject({ yen: 300, note: 'USD 2 → 約300円' });
});
