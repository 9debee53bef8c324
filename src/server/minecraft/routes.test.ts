import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import express from 'express';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { temporaryDatabase } from '../../../test/database.ts';
import { fetch } from '../../../test/fetch.ts';
import { cleanUp, testFolder } from '../../../test/server.ts';
import type { Services } from '../services.ts';
import { createGameTexts } from './console/game-texts.ts';
import { mountGameServers } from './routes.ts';
import { mountGameSettings } from './settings-routes.ts';

let ask: (path: string, order?: object) => Promise<[status: number, answer: unknown]>;
let db: Services['db'];
let userData: string;
let set: number;
let other: number;
let finishDownload: () => void;
const pool = { startExclusive: vi.fn(async () => {}), resetExclusive: vi.fn(async () => {}), getManager: vi.fn() };
const liveSets = new Map<string, { setId: number }>();
let returningSet: number | null;
const shown: unknown[][] = [];
const rconCommands: string[][] = [];
let runningSet: number | null;

beforeEach(async () => {
  vi.clearAllMocks();
  for (const list of [shown, rconCommands]) list.length = 0;
  liveSets.clear();
  runningSet = returningSet = null;
  ({ db } = temporaryDatabase());
  userData = testFolder();
  const account = db.createStreamerAccount('me', '');
  db.addUser('me', account);
  db.updateStreamerProfile(account, 'me', 'Me');
  set = db.createActionSet(1, 'Castle');
  other = db.createActionSet(1, '');

  const server = {
    status: 'stopped',
    pendingStart: false,
    beginPendingStart() {
      server.pendingStart = true;
      return {
        get isGivenUp() {
          return !server.pendingStart;
        },
        end: () => server.giveUpPendingStarts(),
      };
    },
    giveUpPendingStarts() {
      server.pendingStart = false;
    },
    getInfo: () => ({ jarExists: false }),
    async download() {
      server.status = 'downloading';
      await new Promise<void>((resolve) => {
        finishDownload = resolve;
      });
      server.status = 'stopped';
    },
    end: vi.fn(),
    stop() {
      throw new Error('サーバーは起動していません');
    },
  };
  pool.getManager.mockImplementation((setId) => Object.assign(server, { setId }));

  const services = {
    config: { USER_DATA: userData },
    connectionManager: { returningSet: () => returningSet },
    connections: { connections: liveSets },
    db,
    gate: {
      requireAuth(request: express.Request, _response: unknown, next: () => void) {
        request.session = { streamerId: account } as never;
        next();
      },
    },
    log: { log() {} },
    mcPool: {
      ...pool,
      hasManager: () => false,
      getAllInfos: () => ['all'],
      getRunningManager: () => runningSet && { setId: runningSet },
    },
    player: { getState: () => ({ code: 'D' }) },
    rcon: {
      async readRconLines(commands: string[]) {
        rconCommands.push(commands);
        return { ok: true, lines: [] };
      },
    },
    realtime: { send: (...event: unknown[]) => shown.push(event) },
    sandpour: { reserveFrameReset: (setId: number) => setId === set },
    templates: { ensureSetAssetsBeforeStart: async () => true },
  } as unknown as Services;
  services.gameTexts = createGameTexts(services);
  const app = express().use(express.json());
  mountGameServers(app, services);
  mountGameSettings(app, services);
  const listening = app.listen(0, '127.0.0.1');
  onTestFinished(() => void listening.close());
  await once(listening, 'listening');
  const address = `http://127.0.0.1:${(listening.address() as AddressInfo).port}/api/`;
  ask = async (path, order) => {
    const headers = { 'content-type': 'application/json' };
    const request = order && { method: 'POST', headers, body: JSON.stringify(order) };
    const response = await fetch(address + path, request);
    return [response.status, await response.json()];
  };
});

afterEach(cleanUp);

const ACCEPTED = [200, { success: true }];

test('a request names its set by a number above 0', async () => {
  for (const setId of [undefined, '', 0, -3, 'x', '../1']) {
    for (const button of ['start', 'stop', 'reset', 'download', 'import-world', 'spec']) {
      expect(await ask(`mc-server/${button}`, { setId })).toEqual([400, { error: 'setId が必要です' }]);
    }
  }
  expect(pool.getManager).not.toHaveBeenCalled();
  expect(await ask('mc-server/info?setId=abc')).toEqual([200, ['all']]);
  const never = { status: 'stopped', phase: null, serverDir: join(userData, 'servers', '7'), serverKey: 'set-7' };
  expect(await ask('mc-server/info?setId=7th')).toEqual([200, { setId: 7, ...never, version: null, jarExists: false }]);
  expect(pool.getManager).not.toHaveBeenCalled();
});

test('a set that is gone, or another member’s, gets no game; one that still runs can be stopped', async () => {
  db.deleteActionSet(other);
  db.turnToMember('me', 'somebody else', {});
  for (const setId of [set, other, 99]) {
    for (const button of ['start', 'reset', 'download', 'import-world']) {
      const answer = await ask(`mc-server/${button}`, { setId, worldPath: '/castle' });
      expect(answer).toEqual([400, { error: 'セットが見つかりません' }]);
    }
  }
  expect(pool.getManager).not.toHaveBeenCalled();
  pool.getManager().beginPendingStart();
  expect(await ask('mc-server/stop', { setId: set })).toEqual(ACCEPTED);
});

test("a set plays in no other one's world that was brought since the program's start", async () => {
  const serverDir = join(userData, 'servers', String(set));
  mkdirSync(serverDir, { recursive: true });
  writeFileSync(join(serverDir, 'site-set.json'), JSON.stringify({ setId: set, siteId: '41', playedAt: 1 }));
  const error = 'このセットのフォルダに別のセットのワールドが入っています。アプリを再起動してください';
  for (const button of ['start', 'reset', 'download', 'import-world']) {
    expect(await ask(`mc-server/${button}`, { setId: set, worldPath: '/castle' })).toEqual([400, { error }]);
  }
});

test('the world that viewers are watching is replaced only for who insists', async () => {
  liveSets.set('me', { setId: set });
  const names = { connectedSetId: set, connectedSetName: 'Castle', requestedSetName: `セット${other}` };
  const message = (deed: string) =>
    `いま「Castle」で配信中です。「${other}」の${deed}すると、配信中の世界が入れ替わります。`;
  const refusal = { error: 'live-set-mismatch', ...names };
  expect(await ask('mc-server/start', { setId: other })).toEqual([
    409,
    { ...refusal, message: message('マイクラを起動') },
  ]);
  expect(await ask('mc-server/reset', { setId: other })).toEqual([
    409,
    { ...refusal, message: message('ワールドをリセット') },
  ]);
  // Its line has dropped, and will be back in a moment.
  liveSets.clear();
  returningSet = set;
  expect(await ask('mc-server/start', { setId: other })).toMatchObject([409, refusal]);
  expect(pool.resetExclusive).not.toHaveBeenCalled();

  expect(await ask('mc-server/reset', { setId: other, force: true })).toEqual(ACCEPTED);
  expect(rconCommands).toEqual([]);
  // The live set's own world goes without a question; its frame gets the first size again now and at the next start.
  runningSet = set;
  expect(await ask(`mc-server/reset?setId=${set}`, {})).toEqual(ACCEPTED);
  expect(rconCommands).toEqual([['spo reset size', 'lsp reset size']]);
  const msg = '⚙ 次回サーバー起動時に枠を初期化します';
  expect(shown).toEqual([['mc', 'mcServerLog', { setId: set, msg }]]);
  expect(pool.resetExclusive.mock.calls).toEqual([
    [other, ['Me']],
    [set, ['Me']],
  ]);
});

test('a start that waits for its world or its download can be stopped, and one that fails is told', async () => {
  const stopped = [400, { error: 'サーバーは起動していません' }];
  pool.getManager().beginPendingStart();
  expect(await ask('mc-server/stop', { setId: set })).toEqual(ACCEPTED);
  expect(await ask('mc-server/stop', { setId: set })).toEqual(stopped);
  expect(await ask('mc-server/start', { setId: set })).toEqual([200, { success: true, autoDownload: true }]);
  expect(await ask('mc-server/stop', { setId: set })).toEqual(ACCEPTED);
  expect(await ask('mc-server/stop', { setId: set })).toEqual(stopped);
  finishDownload();
  await vi.waitFor(() => expect(pool.getManager().status).toBe('stopped'));
  expect(pool.startExclusive).not.toHaveBeenCalled();

  // It was to be reset, and its game is still starting.
  const server = pool.getManager();
  server.beginPendingStart();
  server.status = 'starting';
  expect(await ask('mc-server/stop', { setId: set })).toEqual(ACCEPTED);
  expect([server.end.mock.calls.length, server.pendingStart]).toEqual([1, false]);
  server.status = 'stopped';

  pool.startExclusive.mockRejectedValueOnce(new Error('だめ'));
  await ask('mc-server/start', { setId: set });
  const quiet = vi.spyOn(console, 'error').mockReturnValue();
  finishDownload();
  await vi.waitFor(() => expect(shown).toHaveLength(2));
  quiet.mockRestore();
  const msg = '❌ 自動ダウンロード/起動エラー: だめ';
  expect(shown).toEqual([
    ['mc', 'mcServerLog', { setId: set, msg }],
    ['mc', 'mcServerError', { setId: set, message: msg }],
  ]);
  expect(pool.getManager().pendingStart).toBe(false);
});

test('the editor saves one setting of a server at a time, and the next start has it', async () => {
  const serverDir = testFolder();
  Object.assign(pool.getManager(), { serverDir });
  const usual = { memoryMb: 4096, difficulty: 'easy', hardcore: false, levelSeed: '' };
  const address = `mc-server/spec?setId=${set}`;
  expect(await ask(address)).toEqual([200, usual]);
  for (const choice of [{ memoryMb: 100 }, { difficulty: 'hard' }, { hardcore: true }, { levelSeed: ' −４２ ' }]) {
    expect(await ask('mc-server/spec', { setId: set, ...choice })).toEqual([200, { ok: true }]);
  }
  expect(await ask(address)).toEqual([200, { memoryMb: 1024, difficulty: 'hard', hardcore: true, levelSeed: '-42' }]);
  const properties = { hardcore: 'true', 'level-seed': '-42' };
  const spec = { mc_version: '26.1.2', difficulty: 'hard', memoryMb: 1024, properties };
  expect(pool.getManager).toHaveBeenLastCalledWith(set, spec);

  await ask('mc-server/spec', { setId: set, levelSeed: '  ', difficulty: 'deadly' });
  expect(await ask(address)).toEqual([200, { memoryMb: 1024, difficulty: 'easy', hardcore: true, levelSeed: '' }]);
  expect(readFileSync(join(serverDir, 'qvr-seed.txt'), 'utf8')).toBe('-42');
  expect(await ask('mc-server/spec')).toEqual([200, usual]);
});

test("the game's chat repeats what the streamer chooses", async () => {
  const usual = { enabled: true, comment: true, gift: true, like: false, follow: true, share: false, member: false };
  expect(await ask('mc-chat')).toEqual([200, usual]);
  const choice = { like: true, gift: 'no', comment: false, constructor: true };
  const chosen = { ...usual, like: true, comment: false };
  expect(await ask('mc-chat', choice)).toEqual([200, { success: true, ...chosen }]);
  expect(await ask('mc-chat')).toEqual([200, chosen]);
  expect(await ask('player-state')).toEqual([200, { code: 'D' }]);
});
