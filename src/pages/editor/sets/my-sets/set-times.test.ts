import { expect, test } from 'vitest';
import { dayAndTime, withZone } from './set-times.ts';

test.each([
  ['2026-01-01 08:05:00', 'きょう 08:05'],
  ['2025-12-31 23:59', 'きのう 23:59'],
  ['2025-12-30T00:00:00', '12/30 00:00'],
  ['2026-01-02 00:01:00', 'きょう 00:01'],
  ['', ''],
])('%s reads as "%s"', (time, expected) => {
  expect(dayAndTime(time, new Date(2026, 0, 1, 0, 30))).toBe(expected);
});

test.each([
  ['2026-12-01 23:30', '2026-12-01T23:30+09:00'],
  ['2026-12-01T23:30:05', '2026-12-01T23:30:05+09:00'],
  ['2026-12-01T23:30:05Z', '2026-12-01T23:30:05Z'],
  ['', ''],
])('the site means %j as %j', (time, expected) => {
  expect(withZone(time)).toBe(expected);
});
