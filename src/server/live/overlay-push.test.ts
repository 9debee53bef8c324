import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Services } from '../services.ts';
import { createOverlayPush } from './overlay-push.ts';

let likes: number;
let account: { LOCAL_STREAMER_ID: number | null };
const send = vi.fn();
const notifyChange = vi.fn();
const buildOverlayData = vi.fn();

function createPush() {
  const viewers = { gift: [], like: [], comment: [] };
  return createOverlayPush({
    account,
    config: { MEMBER_SITE_URL: 'https://site.example' },
    log: { debug: vi.fn(), warn: vi.fn() },
    overlayData: { buildOverlayData },
    rankings: { getRankingViewers: () => viewers, getRankingSettings: () => ({}), webTestRankActive: () => false },
    realtime: { send },
    relay: { notifyChange },
  } as unknown as Services);
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  vi.spyOn(console, 'error').mockReturnValue();
  likes = 0;
  account = { LOCAL_STREAMER_ID: 7 };
  buildOverlayData.mockImplementation(() => ({ settings: {}, actions: [], metrics: { likes }, giftMultiplier: null }));
});
afterEach(() => {
  vi.useRealTimers();
});

const sentLikes = () => send.mock.calls.map(([, , payload]) => payload.metrics.likes);

test('a flood of changes is one push right after the first event and then one in 250 ms, the last the newest', () => {
  const push = createPush();
  for (let ms = 0; ms < 600; ms += 10) {
    likes++;
    push.relayNotify();
    // One event changes several numbers.
    likes++;
    push.relayNotify();
    vi.advanceTimersByTime(10);
  }
  expect(sentLikes()).toEqual([2, 52, 102]);
  vi.advanceTimersByTime(10_000);
  expect(sentLikes()).toEqual([2, 52, 102, 120]);
  expect(send).toHaveBeenLastCalledWith('streamer:7', 'overlay:update', expect.anything());

  likes++;
  push.schedulePush();
  vi.advanceTimersByTime(10);
  expect(sentLikes().at(-1)).toBe(121);
});

test('what has not changed is sent to new pages only, or when asked for', () => {
  const push = createPush();
  push.pushOverlayUpdate();
  push.pushOverlayUpdate();
  expect(send).toHaveBeenCalledTimes(1);
  const socket = { emit: vi.fn() };
  push.emitInitialOverlay(socket);
  expect(socket.emit).toHaveBeenCalledExactlyOnceWith('overlay:update', send.mock.lastCall?.[2]);
  push.forgetLastPush();
  push.pushOverlayUpdate();
  expect(send).toHaveBeenCalledTimes(2);
});

test('whatever fails costs its caller nothing, and the next push makes it good', () => {
  const fail = () => {
    throw new Error('no');
  };
  const push = createPush();
  notifyChange.mockImplementationOnce(fail);
  buildOverlayData.mockImplementationOnce(fail);
  push.relayNotify();
  vi.advanceTimersByTime(10);
  send.mockImplementationOnce(fail);
  push.pushOverlayUpdate();
  expect(console.error).toHaveBeenCalledWith('[overlay-push] payload生成に失敗: no');
  expect(console.error).toHaveBeenCalledWith('[overlay-push] emitに失敗: no');
  push.pushOverlayUpdate();
  expect(send).toHaveBeenCalledTimes(2);
});

test('without the account there is nobody to send to, and its first push sends', () => {
  account.LOCAL_STREAMER_ID = null;
  const push = createPush();
  const socket = { emit: vi.fn() };
  push.relayNotify();
  vi.advanceTimersByTime(10);
  push.emitInitialOverlay(socket);
  expect([send, socket.emit].flatMap(({ mock }) => mock.calls)).toEqual([]);
  account.LOCAL_STREAMER_ID = 7;
  push.pushOverlayUpdate();
  expect(send).toHaveBeenCalledOnce();
});
