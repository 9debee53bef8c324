import { execFileSync, fork } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { startPracticeSite } from '../../practice/site.ts';
import { cleanUp, freePort, testFolder } from '../server.ts';
import { type Figure, inTurn } from './figure.ts';

/** The server's start until it listens, and its memory when it has had nothing to do for a while. */
export async function measureServerProcess(): Promise<Figure[]> {
  const site = await startPracticeSite({ token: 'bench-token' });
  const program = (file: string) => {
    const settings = { USER_DATA: testFolder(), QVR_SITE_URL: site.url, AUTH_TOKEN: site.token };
    return { path: join(import.meta.dirname, file), settings };
  };
  const ours = program('../../src/server/start.js');
  const bare = program('bare.mjs');

  // The streamer has started it before: data and compile caches are there.
  await inTurn(
    2,
    () => startTime(ours),
    () => startTime(bare),
  );
  const start = await inTurn(
    15,
    () => startTime(ours),
    () => startTime(bare),
  );
  const memory = await inTurn(
    3,
    () => memoryAtRest(ours),
    () => memoryAtRest(bare),
  );
  await site.close();
  await cleanUp();
  return [
    { name: 'Server start to listening', unit: 'ms', ...start, aim: 1.3 },
    { name: 'Server memory after 10 s at rest', unit: 'MB', ...memory, aim: 1.25 },
  ];
}

interface Program {
  path: string;
  settings: NodeJS.ProcessEnv;
}

async function startTime(program: Program): Promise<number> {
  const { took, end } = await start(program);
  await sleep(200); // The compile cache is written after "ready".
  await end();
  return took;
}

async function memoryAtRest(program: Program): Promise<number> {
  const { pid, end } = await start(program);
  await sleep(10_000);
  const kilobytes = Number(execFileSync('ps', ['-o', 'rss=', '-p', String(pid)], { encoding: 'utf8' }));
  await end();
  return kilobytes / 1024;
}

async function start({ path, settings }: Program) {
  const env = { ...process.env, ...settings, QVR_PORT: String(await freePort()) };
  const began = performance.now();
  const child = fork(path, { env, stdio: ['ignore', 'ignore', 'pipe', 'ipc'] });
  const failed = once(child, 'close').then(() => {
    throw new Error(`${path} ended before it was ready:\n${child.stderr?.read()}`);
  });
  await Promise.race([once(child, 'message'), failed]);
  const took = performance.now() - began;
  const end = async () => {
    child.kill();
    await once(child, 'exit');
  };
  return { pid: child.pid, took, end };
}
