import { expect, test, vi } from 'vitest';
import { sleep } from '../../lib/sleep.ts';
import { createRoomSearch } from './room-search.ts';

test('a silent source holds nobody up, a slow one still counts, and none is asked twice', async () => {
  vi.useFakeTimers();
  const asked: string[] = [];
  const source = (name: string, seconds: number, roomId?: string) => async () => {
    asked.push(name);
    await sleep(seconds * 1000);
    if (!roomId) throw new Error('time-out');
    return { roomId, isLive: undefined };
  };
  /** What comes of it, and after how many seconds. */
  const outcome = async (...sources: Parameters<typeof createRoomSearch>[0]) => {
    asked.length = 0;
    const search = createRoomSearch(sources);
    const start = Date.now();
    const both = search('isLive')
      .catch(() => {})
      .then(() => search('roomId'))
      .catch(() => 'none');
    await vi.runAllTimersAsync();
    return [await both, asked.join(), vi.getTimerCount(), Date.now() - start];
  };
  try {
    expect(await outcome(source('page', 10), source('data', 10), source('signing', 15))).toEqual([
      'none',
      'page,data,signing',
      0,
      20_000,
    ]);
    const search = createRoomSearch([source('page', 9, '55'), source('data', 10), source('signing', 15)]);
    const start = Date.now();
    const slow = search('roomId').then((roomId) => [roomId, Date.now() - start]);
    await vi.runAllTimersAsync();
    expect(await slow).toEqual(['55', 9000]);
  } finally {
    vi.useRealTimers();
  }
});
