/*
 * Pins down how figures, days, lengths and changes are written, with the edge values where one
 * form gives way to the next.
 */
import { afterEach, expect, test } from 'vitest';
import { today } from './conditions.ts';
import { changeOf, dur, fmtDay, md, mnum, num, short, siteCount } from './formats.ts';

// The signal is shared by the whole module and md reads it, so a day left here would reach the
// next test.
afterEach(() => {
  today.value = '';
});

test('long numbers are cut, never rounded up', () => {
  const cases = {
    100000: '100k',
    128999: '128k',
    999999: '999k',
    1000000: '1M',
    1150000: '1.15M',
    1289999: '1.28M',
    9999999: '9.99M',
    12345678: '12.3M',
    99999999: '99.9M',
    123456789: '123M',
  };
  // 1,289,999 becomes 128 ten-thousands, so 1.28M.
  expect(Object.keys(cases).map((value) => short(Number(value)))).toEqual(Object.values(cases));
  expect([mnum(99_999, true), mnum(150_000, true), mnum(150_000, false)]).toEqual(['99,999', '150k', '150,000']);
  const counts = [999, 1000, 1234, 9999, 12_345].map((count) => siteCount(count, true));
  expect(counts).toEqual(['999', '1k', '1.2k', '9.9k', '12k']);
  expect([siteCount(9999, false), num(undefined), num('x')]).toEqual(['9,999', '0', '0']);
});

test('days, lengths and changes read as the streamer says them', () => {
  today.value = '2027-01-02';
  // 2026-01-02 has come again on 2027-01-02 and needs its year; 2026-01-03 has not.
  const days = ['2027-01-02', '2026-12-01', '2026-01-03', '2026-01-02', '2025-12-28', '', undefined];
  expect(days.map(md)).toEqual(['1/2', '12/1', '1/3', '2026/1/2', '2025/12/28', '—', '—']);
  expect([fmtDay('2026-01-09'), fmtDay('')]).toEqual(['2026年1月9日', '']);
  expect([0, 45, 65, 120].map(dur)).toEqual(['—', '45分', '1時間5分', '2時間']);
  // From 200% up it is told as a multiple: 300 against 100 is 3倍, 299 still ↑199%. A former 0
  // gives no change at all.
  const changes = [
    [300, 100],
    [299, 100],
    [150, 100],
    [100, 100],
    [50, 100],
    [5, 0],
  ].map(([now = 0, before]) => changeOf(now, before)?.text);
  expect(changes).toEqual(['↑3倍', '↑199%', '↑50%', '±0%', '↓50%', undefined]);
});
