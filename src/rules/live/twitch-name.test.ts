import { expect, test } from 'vitest';
import { twitchNameOf } from './twitch-name.ts';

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
