import { expect, test } from 'vitest';
import type { RobloxState } from '../../../../rules/devices/device-records.ts';
import { launchAddress } from './roblox.ts';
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
