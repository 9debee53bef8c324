import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdSaving } from './hold-saving.ts';

/** The commands that the game has obeyed. */
let obeyed: string[];
let isDeaf: (command: string) => boolean;
const rcon = {
  async readRconLines([command = '']: string[]) {
    if (isDeaf(command)) return { ok: false, lines: [] };
    obeyed.push(command);
    return { ok: true, lines: [{ failed: false }] };
  },
} as never;

beforeEach(() => {
  vi.useFakeTimers();
  obeyed = [];
  isDeaf = () => false;
});
afterEach(() => {
  vi.useRealTimers();
});

async function copyWorld(copy: () => Promise<void>) {
  const end = holdSaving(rcon, copy).then(
    () => 'copied',
    (error) => error.message,
  );
  await vi.runAllTimersAsync();
  return end;
}

const copy = async () => void obeyed.push('copy');
const unsaved = expect.stringContaining('サーバーを停止してから、もう一度お試しください');

test('a game saves again, whatever becomes of the copy', async () => {
  expect(await copyWorld(copy)).toBe('copied');
  expect(obeyed).toEqual(['save-off', 'save-all flush', 'copy', 'save-on']);
  const fail = () => Promise.reject(new Error('no disk'));
  expect(await copyWorld(fail)).toBe('no disk');
  expect(obeyed.at(-1)).toBe('save-on');
});

test('a busy game gets its time, and one that can’t be asked costs the copy', async () => {
  let busy = 4;
  isDeaf = (command) => command === 'save-all flush' && busy-- > 0;
  expect(await copyWorld(copy)).toBe('copied');

  obeyed = [];
  isDeaf = (command) => command === 'save-all flush';
  expect(await copyWorld(copy)).toEqual(unsaved);
  expect(obeyed).toEqual(['save-off', 'save-on']);

  // It has ended in the middle.
  isDeaf = (command) => command === 'save-on';
  expect(await copyWorld(copy)).toEqual(unsaved);
});
