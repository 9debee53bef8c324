import { expect, test } from 'vitest';
import {
  attBase,
  attMaxMb,
  chooseAttachments,
  endingLabel,
  longestVideoMinutes,
  MB,
  roomForVideo,
  videoRate,
  videoSize,
} from './limits.ts';

const file = (type: string, mb: number) => ({ type, size: mb * MB }) as File;

test('a photo may be larger than what is sent, any other file may not, and four are enough', () => {
  const photo = file('image/png', 20);
  const papers = file('application/pdf', 20);
  const video = file('video/mp4', 2000);
  expect(chooseAttachments([photo, papers, video], 0, 18)).toEqual({
    taken: [photo],
    tooLarge: [papers, video],
    tooMany: false,
  });
  expect(chooseAttachments([photo, papers], 3, 18)).toEqual({ taken: [photo], tooLarge: [], tooMany: true });
  expect([attMaxMb(undefined), attMaxMb('x'), attMaxMb(25), attMaxMb(10)]).toEqual([18, 18, 18, 10]);
});

test('videos share the room that the others leave', () => {
  expect(roomForVideo(0, 1)).toBe(15 * MB);
  expect(roomForVideo(3 * MB, 2)).toBe(7_581_204);
  expect(roomForVideo(16 * MB, 1)).toBeNull();
});

test.each([
  [40, 2_500_000],
  [180, 387_126],
  [600, null],
])('a video of %i s gets %s bits per second', (seconds, rate) => {
  expect(videoRate(15 * MB, seconds)).toBe(rate);
  expect(longestVideoMinutes(15 * MB)).toBe(3);
});

test.each([
  [1920, 1080, { width: 1280 }],
  [1080, 1920, { height: 1280 }],
  [1280, 720, {}],
])('%i × %i', (width, height, size) => {
  expect(videoSize(width, height)).toEqual(size);
});

test.each([
  ['clip.final.mov', 'clip.final', 'MOV'],
  ['.env', 'file', 'ENV'],
  ['README', 'README', 'READ'],
  ['a.', 'a', 'FILE'],
])('%s', (name, base, label) => {
  expect([attBase(name), endingLabel(name)]).toEqual([base, label]);
});
