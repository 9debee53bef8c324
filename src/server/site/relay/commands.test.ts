import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Services } from '../../services.ts';
import { answerSite } from './commands.ts';

/** What the member site asks for beyond the phone's buttons, and how it hears that something can't be done. */

const ACTIONS = [
  { id: 1, setId: 7, name: '花火', device: 'minecraft', remote: '31', deleted_at: null, enabled: true },
  { id: 2, setId: 7, name: 'ライト', device: 'switchbot', remote: '32', deleted_at: null, enabled: false },
  { id: 3, setId: 7, name: '古い', device: 'minecraft', remote: '33', deleted_at: 'then' },
  // The site doesn't have its set.
  { id: 31, setId: 8, name: '雨', device: 'minecraft', remote: null, deleted_at: null, enabled: true },
];

/** What the neighbours were asked for, in order. */
let done: unknown[][];
let shownSet: number | null;
const checkRunningSetMismatch = vi.fn();
const whyNotInGame = vi.fn();
const sessionLog = vi.fn();
const line = new EventEmitter();
const note =
  (name: string, answer?: unknown) =>
  (...given: unknown[]) => {
    done.push([name, ...given]);
    return answer;
  };
const kick = {
  platform: 'kick',
  tiktokLive: { injectFollow: (who: { handle: string }) => note('follow', true)(who.handle) },
};
answerSite(
  {
    account: { LOCAL_STREAMER_ID: 1 },
    config: { MEMBER_SITE_URL: 'https://site.example/app' },
    connectionManager: { disconnectTikTokCore: note('cut') },
    connections: {
      connections: new Map([['local-user', { platform: 'tiktok', tiktokLive: {} }]]),
      extraConns: new Map([['local-user', new Map([['kick', kick]])]]),
      primaryOf: () => kick,
    },
    db: {
      getUserByStreamerId: () => ({ username: 'local-user' }),
      findActionByRemoteId: (id: string) => ACTIONS.find(({ remote }) => remote === id) ?? null,
      getActionById: (id: number) => ACTIONS.find((action) => action.id === id),
      getLocalSetRemoteId: (id: number) => (id === 8 ? null : `site-${id}`),
    },
    emitters: { emitLog: note('log') },
    execute: { executeActionsForTrigger: note('execute') },
    gameServers: { checkRunningSetMismatch },
    live: { leaveToOthers: note('left') },
    log: { log: sessionLog },
    manualRun: { askPageToRun: note('run', 1), whyNotInGame },
    metrics: { applyCounterDelta: note('count') },
    shell: { send: note('shell') },
    overlayData: { resolveOverlaySetId: () => shownSet },
  } as unknown as Services,
  line,
);

beforeEach(() => {
  done = [];
  shownSet = 3;
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.resetAllMocks();
});

/** Gives the answer; undefined when there is none. */
function send(event: string, payload?: unknown) {
  let answer: unknown;
  line.emit(event, payload, (given: unknown) => {
    answer = given;
  });
  return answer;
}

test('only what would reach the game waits for the right world', () => {
  whyNotInGame.mockReturnValue(null);
  checkRunningSetMismatch.mockReturnValue({ runningSetName: '雑談', actionSetName: '耐久' });
  expect(send('action:exec', { actionId: 31 })).toMatchObject({ ok: false, reason: 'set-mismatch' });
  expect(send('action:exec', { actionId: 32 })).toEqual({ ok: true });
  expect(done).toEqual([['run', 2]]);
  expect(send('action:exec', { actionId: '33' })).toMatchObject({ ok: false, reason: 'not-linked' });
  expect(send('action:exec')).toMatchObject({ ok: false, reason: 'bad-request' });
  checkRunningSetMismatch.mockImplementation(() => {
    throw new Error('database is locked');
  });
  expect(send('action:exec', { actionId: 31 })).toMatchObject({ ok: false, reason: 'error' });
});

test('a rule that the game can’t show runs, and the site hears why nothing is to be seen', () => {
  whyNotInGame.mockReturnValue('no game');
  expect(send('action:exec', { actionId: 31 })).toEqual({ ok: false, reason: 'no-game', message: 'no game' });
  expect(done).toEqual([['run', 1]]);
});

test('what a wheel on the overlay has hit happens in the set that spun it', () => {
  const ctx = { setId: 7, username: 'me', viewerName: 'Bob', depth: 1 };
  send('outcome:hit', { hit: { k: 'win', d: '2.5' }, ctx });
  send('outcome:hit', { hit: { k: 'goal', d: -1 } });
  send('outcome:hit', { hit: { k: 'action', a: 31 }, ctx, test: true });
  send('outcome:hit', { hit: { k: 'action', a: 31 }, ctx: { ...ctx, setId: 8 }, test: true });
  const trigger = { __onlyActionId: 1, __outcomeDepth: 2, giftCount: 1, test: true, viewerName: 'Bob' };
  expect(done).toEqual([
    ['count', 7, 'win', 3],
    ['count', 3, 'goal', -1],
    ['execute', 'me', 'gift', { ...trigger, viewerHandle: '', viewerIcon: '' }, 7],
    ['execute', 'me', 'gift', { ...trigger, __onlyActionId: 31, viewerHandle: '', viewerIcon: '' }, 8],
  ]);

  done = [];
  shownSet = null;
  for (const hit of [null, {}, { k: 'else' }, { k: 'win', d: 1 }, { k: 'action' }, { k: 'action', a: 99 }]) {
    send('outcome:hit', { hit });
  }
  expect(done).toEqual([
    ['log', expect.stringContaining('セットが分からない'), 'local-user'],
    ['log', expect.stringContaining('まだアプリに届いていません'), 'local-user'],
    ['log', expect.stringContaining('まだアプリに届いていません'), 'local-user'],
  ]);
});

test('a wheel that hits a deleted rule, or one that is off, says so', () => {
  for (const a of [33, 32]) send('outcome:hit', { hit: { k: 'action', a } });
  expect(done).toEqual([['log', expect.stringContaining('削除されています'), 'local-user']]);
  expect(sessionLog).toHaveBeenCalledWith('trigger', expect.stringContaining('「ライト」はオフ'));
});

test('a follow on Kick reaches the Kick connection, and one without a name nobody', () => {
  send('kick:follow', { who: { handle: 'bob' } });
  send('kick:follow', { who: {} });
  send('kick:follow');
  expect(done).toEqual([['follow', 'bob']]);
  expect(console.log).toHaveBeenCalledTimes(2);
});

test('a counter moves only in a set, and only by something', () => {
  shownSet = null;
  for (const payload of [
    { kind: 'coins', delta: 1 },
    { kind: 'win', delta: 'x' },
  ]) {
    expect(send('app:adjust-counter', payload)).toEqual({ ok: false });
  }
  expect(done).toEqual([]);
  expect(send('app:adjust-counter', { kind: 'win', delta: 1 })).toEqual({ ok: false });
  expect(send('app:reset-counters')).toEqual({ ok: false });
  expect(done.map(([, told]) => told)).toEqual([
    '⚠️ 補正（会員サイトから）: 対象セットがありません',
    '⚠️ リセット（会員サイトから）: 対象セットがありません',
  ]);
});

test('a live that goes on with the phone ends here, and what is paid there has no effects here later', () => {
  send('app:stop-tiktok');
  expect(done.slice(1)).toEqual([['cut', 1, 'local-user'], ['left']]);
});

test('only a page of the member site may cover the streamer’s game', () => {
  const url = 'https://site.example/captcha?of=1';
  send('captcha:open', { url, sec: '20' });
  send('captcha:open', { url });
  for (const other of ['https://site.example.evil.example/', 'https://site.example@evil.example/', 'file:///x', 5]) {
    send('captcha:open', { url: other, sec: 20 });
  }
  send('captcha:open');
  send('mosaic:open', { sec: 10 });
  expect(done).toEqual([
    ['shell', { type: 'captcha-open', url, sec: 20 }],
    ['shell', { type: 'captcha-open', url, sec: 0 }],
    ['shell', { type: 'mosaic-open', sec: 10, block: 0 }],
  ]);
});
