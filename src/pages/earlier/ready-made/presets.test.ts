import { expect, test } from 'vitest';
import { embedAddress } from './presets.ts';

const PLAYER = 'https://www.youtube.com/embed/a_b-1';

test.each([
  ['https://www.youtube.com/watch?v=a_b-1', PLAYER],
  ['https://www.youtube.com/watch?v=a_b-1&start=30', `${PLAYER}?start=30`],
  ['https://youtu.be/a_b-1?start=30', `${PLAYER}?start=30`],
  [PLAYER, PLAYER],
])('the video %s plays at %s', (video, expected) => {
  expect(embedAddress(video)).toBe(expected);
});
