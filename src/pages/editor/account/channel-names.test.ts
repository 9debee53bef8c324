import { expect, test } from 'vitest';
import { handleOf, twitchNameOf } from './channel-names.ts';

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

test.each([
  ['Mika', 'mika'],
  ['#mika', 'mika'],
  ['https://www.twitch.tv/Mika?sr=a', 'mika'],
  ['m.twitch.tv/mika/about', 'mika'],
  ['https://twitch.tv/', ''],
  ['twitch.tv', ''],
])('the Twitch channel %s is "%s"', (typed, name) => {
  expect(twitchNameOf(typed)).toBe(name);
});
