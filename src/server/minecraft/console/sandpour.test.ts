import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import express from 'express';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { fetch } from '../../../../test/fetch.ts';
import { createSandpour, mountSandpour, type Sandpour } from './sandpour.ts';

const MODE = 'place mode: snap (falls into place)';
const ON = 'rapid (fast placement): ON, speed x2 (40 blocks/s)';
const UNKNOWN = 'Unknown or incomplete command, see below for error';

let settings: Map<string, string>;
let runningSet: number | null;
/** The console takes connections. */
let open: boolean;
/** Replies by command; without one the game doesn't know it. */
let replies: Record<string, string>;
/** Commands that fail on their way. */
let lost: string[];
let sent: string[][];
let emitted: unknown[][];
let sandpour: Sandpour;

beforeEach(() => {
  settings = new Map();
  runningSet = 1;
  open = true;
  replies = { 'sandpour rapid': ON, 'sandpour reach': 'reach: off', 'sandpour placemode': MODE };
  lost = [];
  sent = [];
  emitted = [];
  sandpour = createSandpour({
    db: {
      getSetting: (key: string) => settings.get(key) ?? null,
      setSetting: (key: string, value: string) => void settings.set(key, value),
    },
    mcPool: { getRunningManager: () => runningSet && { setId: runningSet } },
    rcon: {
      async readRconLines(commands: string[], { quietOk = false } = {}) {
        if (!quietOk) sent.push(commands);
        if (!open) return { ok: false, lines: [] };
        const reply = (cmd: string) => ({ cmd, failed: lost.includes(cmd), response: replies[cmd] ?? UNKNOWN });
        return { ok: true, lines: commands.map(reply).map((line) => (line.failed ? { ...line, response: '' } : line)) };
      },
    },
    realtime: { send: (...event: unknown[]) => void emitted.push(event) },
    log: { debug: vi.fn(), warn: vi.fn() },
  } as never);
});
afterEach(() => {
  vi.useRealTimers();
});

const READ = { available: true, rapid: true, reach: false, placemode: 'snap', rapidspeed: 2 };
const NOT_THERE = { running: false, available: false };

test('the settings are read from the plugin that is there, and remembered for a stopped server', async () => {
  runningSet = 2;
  expect(await sandpour.read(1)).toEqual(NOT_THERE);
  runningSet = 1;
  expect(await sandpour.read(1)).toEqual({ running: true, prefix: 'sandpour', ...READ });
  open = false;
  expect(await sandpour.read(1)).toEqual({ running: false, available: true, cache: READ, reservation: {} });

  open = true;
  replies['litesandpour rapid'] = 'rapid: OFF, speed MAX (fill whole column)';
  const lite = { running: true, available: true, prefix: 'litesandpour', rapid: false, reach: null, placemode: null };
  expect(await sandpour.read(1)).toEqual({ ...lite, rapidspeed: 'max' });
  replies['litesandpour rapid'] = 'rapid: OFF, speed x20';
  expect(await sandpour.read(1)).toEqual({ ...lite, rapidspeed: null });

  // A server on its way down: the plugin isn't gone.
  replies = {};
  lost = ['sandpour placemode'];
  expect(await sandpour.read(1)).toMatchObject({ running: false, available: true });
  lost = [];
  expect(await sandpour.read(1)).toEqual({ running: true, available: false });
  runningSet = null;
  expect(await sandpour.read(1)).toEqual(NOT_THERE);
  expect(sandpour.reserveFrameReset(1)).toBe(false);
});

test('what was changed while the server was stopped reaches it once it answers', async () => {
  vi.useFakeTimers();
  await sandpour.read(1);
  runningSet = null;
  await sandpour.change(1, 'placemode', 'fill');
  expect(sandpour.reserveFrameReset(1)).toBe(true);
  await sandpour.change(1, 'rapid', false);
  await sandpour.change(1, 'rapidspeed', 'max');
  expect(await sandpour.change(1, 'placemode', 'fall')).toMatchObject({
    reservation: { placemode: 'fall', reset: true, rapid: false, rapidspeed: 'max' },
  });
  expect(sent).toEqual([]);

  runningSet = 1;
  open = false;
  let applying = sandpour.applySandpourReservations(1);
  await vi.runAllTimersAsync();
  await applying;
  expect(sent).toHaveLength(5);
  const msg = '⚙ ゲーム内設定の予約の適用に失敗しました（次回起動時に再試行）';
  expect(emitted).toEqual([['mc', 'mcServerLog', { setId: 1, msg }]]);

  emitted = [];
  sent = [];
  applying = sandpour.applySandpourReservations(1);
  // Another set's server must not get them.
  runningSet = 2;
  await vi.advanceTimersByTimeAsync(2000);
  open = true;
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent).toHaveLength(1);
  runningSet = 1;
  await vi.runAllTimersAsync();
  await applying;
  expect(sent.slice(1)).toEqual([
    [
      'spo reset size',
      'lsp reset size',
      'litesandpour placemode fall',
      'sandpour placemode fall',
      'litesandpour rapid off',
      'sandpour rapid off',
      'litesandpour rapid max',
      'sandpour rapid max',
    ],
  ]);
  const summary = 'placemode=fall 枠を初期化 rapid=OFF 連打の速さ=MAX';
  expect(emitted).toEqual([
    ['mc', 'mcServerLog', { setId: 1, msg: `⚙ ゲーム内設定の予約を適用しました（${summary}）` }],
    ['mc', 'pluginSettingsChanged', { setId: 1 }],
  ]);

  // Nothing is left for the next start.
  sent = [];
  await sandpour.applySandpourReservations(1);
  expect(sent).toEqual([]);
});

test('the editor’s card sends only settings that exist', async () => {
  const app = express().use(express.json());
  const requireAuth = (_request: unknown, _response: unknown, next: () => void) => next();
  mountSandpour(app, { gate: { requireAuth }, sandpour } as never);
  const server = app.listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/mc-server/plugin-settings`;
  const change = async (order: object) => {
    const headers = { 'content-type': 'application/json' };
    const response = await fetch(address, { method: 'POST', headers, body: JSON.stringify({ setId: 1, ...order }) });
    return [response.status, await response.json()];
  };

  const refused: [order: object, error: string][] = [
    [{ setId: 'x' }, 'setId が必要です'],
    [{ key: 'constructor', value: 1 }, '不明な設定キーです'],
    [{ key: 'placemode', value: 'fly' }, '不正な設置モードです'],
    ...[11, 0, 2.5, 'fast', null].map((value): [object, string] => [
      { key: 'rapidspeed', value },
      '連打の速さは 1〜10 か max です',
    ]),
  ];
  for (const [order, error] of refused) expect(await change(order)).toEqual([400, { error }]);
  expect(sent).toEqual([]);

  expect(await change({ key: 'placemode', value: 'FILL' })).toEqual([
    200,
    { running: true, prefix: 'sandpour', ...READ },
  ]);
  await change({ key: 'rapidspeed', value: ' 7 ' });
  expect(sent).toEqual([
    ['litesandpour placemode fill', 'sandpour placemode fill'],
    ['litesandpour rapid 7', 'sandpour rapid 7'],
  ]);
  expect(await change({ setId: 2, key: 'rapid', value: true })).toEqual([409, NOT_THERE]);
  expect(await (await fetch(`${address}?setId=`)).json()).toEqual(NOT_THERE);
  expect(await (await fetch(`${address}?setId=1`)).json()).toMatchObject(READ);
});
