import { beforeEach, expect, test, vi } from 'vitest';
import { ask } from '../../saving/request.ts';
import { followKeys, keepMachinesFresh, machines, readMachines } from './machines.ts';

const BASE = '/api/web/switchbot';
const PLUG = { deviceId: 'E8', deviceName: 'ブロワー', deviceType: 'Plug Mini (JP)', infrared: false };

/** The reads that wait for their answers, oldest first. */
let reads: ((answer: Response) => void)[] = [];

beforeEach(() => {
  reads = [];
  vi.useFakeTimers();
  vi.stubGlobal('fetch', (path: string) =>
    path === `${BASE}/devices`
      ? new Promise((resolve) => reads.push(resolve))
      : Promise.resolve(Response.json({ success: true })),
  );
});

test('what was asked before the keys were saved no longer counts', async () => {
  followKeys();
  const first = readMachines();
  await ask('POST', `${BASE}/config`, { body: {} });
  await vi.waitFor(() => expect(reads.length).toBe(2));
  reads[1]?.(Response.json({ devices: [PLUG] }));
  await vi.waitFor(() => expect(machines.value).toEqual({ all: [PLUG], problem: '' }));
  reads[0]?.(Response.json({ error: 'no_token' }, { status: 400 }));
  await first;
  expect(machines.value?.problem).toBe('');
});

test('a minute must pass before the room is looked at again by itself, and what was known stays meanwhile', async () => {
  const read = readMachines();
  keepMachinesFresh();
  reads[0]?.(Response.json({ error: 'no_token', message: 'トークンがありません' }, { status: 400 }));
  await read;
  vi.advanceTimersByTime(30_000);
  keepMachinesFresh();
  expect(reads.length).toBe(1);
  vi.advanceTimersByTime(30_000);
  keepMachinesFresh();
  expect(reads.length).toBe(2);
  expect(machines.value?.problem).toBe('SwitchBot をまだつないでいません。');
});
