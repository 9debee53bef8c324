import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { cleanUp, testFolder } from '../../../test/server.ts';
import type { Services } from '../services.ts';
import { createGameServers } from './game-servers.ts';
import { setServerDir } from './set-folder.ts';

afterEach(cleanUp);

test("deleted sets lose their servers, but for one that isn't stopped; nothing else is ever touched", async () => {
  const USER_DATA = testFolder();
  const states: Record<number, string> = { 1: 'stopped', 2: 'running', 3: 'stopping', 4: 'stopped', 5: 'stopped' };
  for (const setId of [1, 2, 3, 5, 6]) {
    mkdirSync(join(setServerDir(USER_DATA, setId), 'world'), { recursive: true });
    writeFileSync(join(setServerDir(USER_DATA, setId), 'world', 'level.dat'), '');
  }
  const removeManager = vi.fn(async (setId: number) => {
    if (setId === 5) throw new Error('busy');
  });
  const lines: string[] = [];
  const write = (_category: string, line: string) => lines.push(line);
  const servers = createGameServers({
    config: { USER_DATA },
    db: { getActionSetById: (setId: number) => (setId === 2 ? { name: 'Castle' } : null) },
    log: { log: write, warn: write },
    mcPool: {
      hasManager: (setId: number) => setId in states,
      getManager: (setId: number) => ({ publicStatus: states[setId], serverDir: setServerDir(USER_DATA, setId) }),
      getRunningManager: () => ({ setId: 2 }),
      removeManager,
    },
  } as unknown as Services);

  await servers.removeServersForDeletedSets([0, 1, 2, 3, 4, 5, 6]);
  expect([1, 2, 3, 5, 6].filter((setId) => existsSync(setServerDir(USER_DATA, setId)))).toEqual([2, 3, 5, 6]);
  expect(removeManager.mock.calls).toEqual([[1], [5]]);
  expect(lines).toEqual([
    '消えたセットのマイクラのフォルダを片付けました: set=1',
    '消えたセットのフォルダは起動中なので見送り: set=2',
    '消えたセットのフォルダは「stopping」なので見送り: set=3',
    '消えたセットのフォルダを片付けられませんでした: set=5 - busy',
  ]);

  const names = { runningSetId: 2, runningSetName: 'Castle', actionSetId: 9, actionSetName: 'セット9' };
  expect([null, 2, 9].map(servers.checkRunningSetMismatch)).toEqual([null, null, names]);
});

test('a game is missed by its own set, from the first effect that was left out until the streamer plays', () => {
  let running: { status: string; getInfo?(): object } | null = null;
  let ended = 'stopped';
  let pendingStart = false;
  let hearsGame = false;
  let inGame: string | null = null;
  let openSet: string | null = null;
  const servers = createGameServers({
    db: { getSetting: () => openSet, getAllMinecraftUsernames: () => [] },
    live: { gameMissedBy: new Set() },
    mcPool: {
      getRunningManager: () => running,
      getManager: () => ({ publicStatus: running?.status ?? ended, pendingStart }),
    },
    player: { hearsGame: () => hearsGame, getResolved: () => inGame },
  } as unknown as Services);
  const missed = () => [1, 2, null].map((setId) => servers.missedGame(setId)?.status);
  // Neither the set nor a player is the streamer's choice yet.
  servers.noteMissed(1);
  expect(missed()).toEqual([undefined, undefined, undefined]);
  openSet = '1';
  servers.noteMissed(1);
  expect(missed()).toEqual(['stopped', undefined, undefined]);
  ended = 'stopping';
  expect(missed()[0]).toBe('stopping');
  pendingStart = true;
  expect(missed()[0]).toBe('starting');
  pendingStart = false;
  running = { status: 'starting' };
  expect(missed()[0]).toBe('starting');
  running = { status: 'running', getInfo: () => ({ lacks: 'a console' }) };
  expect(servers.missedGame(1)).toEqual({ setId: 1, status: 'running', lacks: 'a console' });
  inGame = 'Alice';
  expect(missed()[0]).toBeUndefined();
  // A break that no viewer notices.
  inGame = null;
  expect(missed()[0]).toBeUndefined();

  // The streamer has started one without the program.
  running = null;
  servers.noteMissed(1);
  hearsGame = true;
  expect(missed()[0]).toBe('running');
  inGame = 'Alice';
  expect(missed()[0]).toBeUndefined();
});
