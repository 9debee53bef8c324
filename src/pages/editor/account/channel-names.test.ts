import { expect, test } from 'vitest';
import { handleOf } from './channel-names.ts';

test.each([
  ['mika', '@mika'],
  ['mika.live', '@mika.live'],
  ['@mika', '@mika'],
  ['youtube.com/@mika', 'youtube.com/@mika'],
  ['UCabcdefghijklmnopqrstuv', 'UCabcdefghijklmnopqrstuv'],
  ['UCshort', '@UCshort'],
])('the YouTube channel %s is %s', (typed, handle) => {
  expect(handleOf(typed)).toBe(handle);
});
