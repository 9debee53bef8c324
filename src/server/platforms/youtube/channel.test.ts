import { expect, test } from 'vitest';
import { parseTarget } from './channel.ts';

const ID = 'UCabcdefghij_-0123456789';
const channel = { kind: 'channel', value: ID };
const handle = (value: string) => ({ kind: 'handle', value });

test.each([
  [` ${ID} `, channel],
  [`https://www.youtube.com/channel/${ID}/live`, channel],
  [`https://www.youtube.com/watch?v=abcdefghijk&ab_channel=${ID}`, channel],
  ['@Mika_Live1', handle('@Mika_Live1')],
  ['@ミカちゃん', handle('@ミカちゃん')],
  ['＠Ｍｉｋａ＿１', handle('@Mika_1')],
  ['@Aーちゃん・ガール\u200b', handle('@Aーちゃん・ガール')],
  [`https://studio.youtube.com/channel/${ID}/livestreaming`, channel],
  ['https://www.YouTube.com/@Mika.Live/live', handle('@Mika.Live')],
  [`https://www.youtube.com/${encodeURIComponent('@ミカちゃん')}?si=x`, handle('@ミカちゃん')],
  ['https://www.youtube.com/watch?v=abcdefghijk', { kind: 'video', value: 'abcdefghijk' }],
  ['https://youtu.be/abcdefghijk?t=3', { kind: 'video', value: 'abcdefghijk' }],
  ['abcdefghijk', { kind: 'video', value: 'abcdefghijk' }],
  ['abcdefghijkl', null],
  ['@ab', null],
  [`@${'a'.repeat(31)}`, null],
  ['@%E3%81', null],
  ['@"mika"', null],
  ['@mika mika', null],
  ['  ', null],
])('%s names a channel or not', (typed, target) => {
  expect(parseTarget(typed)).toEqual(target);
});
