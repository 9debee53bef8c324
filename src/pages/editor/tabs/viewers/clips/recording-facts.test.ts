/*
 * Checks the pure rules for recordings: the second that a thumbnail shows, how lengths and times
 * are written, and when playback jumps to another scene.
 */
import { expect, test } from 'vitest';
import { clLen, clWhen, nextStep, thumbnailAddress } from './recording-facts.ts';

test('a thumbnail shows the recording when it is under way', () => {
  // 300 minutes give 6000 seconds, held at 90; no length counts as 2 minutes and gives 40; 1
  // minute gives 20.
  const address = (span_min?: number) =>
    thumbnailAddress({ recording: 'a/1', days_left: 1, stats: { ...(span_min && { span_min }) } });
  expect([address(300), address(), address(1)]).toEqual(
    [90, 40, 20].map((second) => `/api/web/clip/video?dir=a%2F1#t=${second}`),
  );
  expect([59.4, 65, 120].map(clLen)).toEqual(['59分', '1時間05分', '2時間00分']);
  const times = [
    { started_at: '2026-12-05T20:05:00', ended_at: '2026-12-05T22:00:00' },
    { started_at: '2026-12-05T20:05:00' },
    { started_at: 'x' },
  ].map((time) => clWhen({ recording: '', days_left: 1, ...time }));
  expect(times).toEqual([
    { day: '2026-12-05', hours: '20:05〜22:00' },
    { day: '2026-12-05', hours: '20:05〜' },
    { day: null, hours: '' },
  ]);
});

// Columns: name, scene index, seconds, expected step. 59.5 is within the one second of slack
// before 60, so nothing jumps.
test.each([
  ['within a scene', 0, 62, { index: 0, jumpTo: null }],
  ['just before it', 0, 59.5, { index: 0, jumpTo: null }],
  ['dragged back', 0, 10, { index: 0, jumpTo: 60 }],
  ['at its end', 0, 65, { index: 1, jumpTo: 20 }],
  ['dragged past the last one', 1, 99, { index: 2, jumpTo: null }],
])('the video %s', (_, index, seconds, step) => {
  // Deliberately not in order of time: after 65 playback goes back to 20.
  const scenes = [
    { start: 60, end: 65 },
    { start: 20, end: 25 },
  ];
  expect(nextStep(scenes, index, seconds)).toEqual(step);
});
