import { expect, onTestFinished, test, vi } from 'vitest';
import type { RobloxState } from '../../../../rules/devices/device-records.ts';
import { launchAddress, loadRoblox, RBX } from './roblox.ts';
import { codeNote } from './roblox-panel.tsx';

const state: RobloxState = { allowed: true, picks: [], launch: { fendaro: 'https://r/?launchData=7' } };
const codeUntil = (expiresAt: number) => ({ code: { code: '7', expiresAt } });

test.each<[string, Partial<RobloxState>, string | null]>([
  ['other', { paired: true }, null],
  ['fendaro', { paired: true, launch: { fendaro: 'https://r/' } }, 'https://r/'],
  ['fendaro', {}, null],
  ['fendaro', codeUntil(61_001), 'https://r/?launchData=7'],
  ['fendaro', codeUntil(61_000), null],
  ['fendaro', { ...codeUntil(90_000), launch: { fendaro: 'https://r/' } }, null],
])('the game "%s" of %o opens at %s', (game, change, address) => {
  expect(launchAddress(game, { ...state, ...change }, 1_000)).toBe(address);
});

test.each([
  [126_000, 'あと2分5秒'],
  [0, 'あと0分0秒'],
])('a code until %i has %s left', (expiresAt, left) => {
  expect(codeNote(expiresAt, 1_000)).toContain(left);
});

test('a link follows its game all evening, also past a site that is away for a moment', async () => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const linked = { allowed: true, picks: [], paired: true };
  const answers = [{ ...linked, live: false }, { ...linked, live: true }, null, { ...linked, live: false }];
  vi.stubGlobal('fetch', async () => Response.json(answers.shift()));
  await loadRoblox();
  const seen = [RBX.value];
  for (let looks = 0; looks < 3; looks++) {
    await vi.advanceTimersByTimeAsync(30_000);
    seen.push(RBX.value);
  }
  expect(seen.map(({ allowed, live }) => [allowed, live])).toEqual([
    [true, false],
    [true, true],
    [true, true],
    [true, false],
  ]);
});
