/**
 * Start, stop, reset and import on three sets in random order, while games die and the power goes out. What went
 * before a failure is printed. `RANDOM_PRESSES_SECONDS=600 npx vitest run test/random-presses.test.ts` runs it long.
 */
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, expect, test } from 'vitest';
import { startPracticeDownloads } from '../practice/minecraft/downloads.ts';
import { makeWorld, readWorld } from '../practice/minecraft/world.ts';
import type { McServerInfo } from '../src/rules/devices/game-server.ts';
import { gameEnvironment } from './game-environment.ts';
import { cleanUp, startTestServer, type TestServer, testFolder } from './server.ts';
import { type OwnPage, signIn } from './sign-in.ts';

const SECONDS = Number(process.env.RANDOM_PRESSES_SECONDS) || 4;

const userData = testFolder();
const imports = testFolder();
const downloads = await startPracticeDownloads();
const env = gameEnvironment(downloads.hosts);
let program: TestServer;
let own: OwnPage;
const history: string[] = [];

afterEach(async () => {
  await cleanUp();
  await downloads.close();
});

/** What a set's world may be; null: any, a new one too. */
const worlds = new Map<number, Set<string> | null>([
  [1, null],
  [2, null],
  [3, null],
]);
const setIds = [...worlds.keys()];
const importing = new Set<number>();

async function startProgram() {
  program = await startTestServer({ userData, env });
  own = await signIn(program.url);
}

/** False when it was refused; undefined when the program died over it. */
async function press(button: string, body: object): Promise<boolean | undefined> {
  history.push(`${button} ${JSON.stringify(body)}`);
  try {
    return (await own.ask(button, body)).ok;
  } catch {
    return undefined;
  }
}

async function statusOf(setId: number): Promise<string> {
  const answer = await own.ask(`mc-server/info?setId=${setId}`);
  return ((await answer.json()) as McServerInfo).status;
}

async function importWorld(setId: number) {
  if (importing.has(setId)) return;
  importing.add(setId);
  const worldPath = mkdtempSync(join(imports, 'world-'));
  const { id } = makeWorld(worldPath);
  worlds.get(setId)?.add(id);
  const isImported = await press('mc-server/import-world', { setId, worldPath });
  if (isImported) worlds.get(setId)?.clear();
  if (isImported) worlds.get(setId)?.add(id);
  if (isImported === false) worlds.get(setId)?.delete(id);
  importing.delete(setId);
}

/** The processes of the game servers. */
function games(): number[] {
  return readdirSync('/proc')
    .map(Number)
    .filter((pid) => {
      try {
        const isGame = readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes('practice/minecraft/server.ts');
        return isGame && readlinkSync(`/proc/${pid}/cwd`).startsWith(userData);
      } catch {
        return false; // It has ended, or it is none of ours.
      }
    });
}

function killGames() {
  for (const pid of games()) process.kill(pid, 'SIGKILL');
}

async function cutPower() {
  history.push('power cut');
  const end = once(program.process, 'exit');
  program.process.kill('SIGKILL');
  await end;
  killGames();
  await startProgram();
}

function oneOf<Item>(items: readonly Item[]): Item {
  return items[Math.floor(Math.random() * items.length)] as Item;
}

const DEEDS = [
  (setId: number) => press('mc-server/start', { setId }),
  (setId: number) => press('mc-server/start', { setId }),
  (setId: number) => press('mc-server/stop', { setId }),
  (setId: number) => {
    worlds.set(setId, null);
    return press('mc-server/reset', { setId });
  },
  importWorld,
  importWorld,
  killGames,
];

async function start(setId: number) {
  await expect
    .poll(
      async () => {
        const status = await statusOf(setId);
        // The first press may meet a download that nobody waits for any more.
        if (status === 'stopped') await press('mc-server/start', { setId });
        return status;
      },
      { interval: 100, timeout: 30_000 },
    )
    .toBe('running');
}

async function playRound() {
  const presses: unknown[] = [];
  for (let left = 12; left > 0; left--) {
    presses.push(oneOf(DEEDS)(oneOf(setIds)));
    await sleep(oneOf([0, 0, 20, 100, 300]));
  }
  if (Math.random() < 0.3) await cutPower();
  await Promise.all(presses);

  // Each start waits for what was asked for before it. With the last one running, all is done.
  for (const setId of setIds) await start(setId);
  await press('mc-server/stop', { setId: setIds.at(-1) });
  await expect.poll(games, { timeout: 10_000 }).toEqual([]);
  for (const setId of setIds) {
    const id = readWorld(join(userData, 'servers', String(setId), 'world'))?.id ?? 'none';
    const possible = worlds.get(setId);
    if (possible) expect([...possible], `set ${setId}`).toContain(id);
    worlds.set(setId, new Set([id]));
  }
}

// It counts the games in /proc.
test.skipIf(process.platform === 'win32')(
  'no press costs a world, and one game runs at most',
  async () => {
    await startProgram();
    await press('streamer/profile', { tiktokId: 'alice', minecraftUsername: 'Alice' });
    const page = own.connect();
    for (const setId of setIds) expect(await page.emitWithAck('createSet', { name: `Set ${setId}` })).toBe(setId);
    page.close();
    let mostGames = 0;
    const watch = setInterval(() => {
      mostGames = Math.max(mostGames, games().length);
    }, 10);
    try {
      for (const end = Date.now() + SECONDS * 1000; Date.now() < end; ) {
        history.length = 0;
        await playRound();
        expect(mostGames).toBe(1);
      }
    } catch (error) {
      console.error(history.join('\n'), program.sessionLog().slice(-5000));
      throw error;
    } finally {
      clearInterval(watch);
    }
  },
  (SECONDS + 60) * 1000,
);
