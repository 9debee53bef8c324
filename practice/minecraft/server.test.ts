import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openRconConnection } from '../../src/server/minecraft/console/rcon-connection.ts';
import { fetch } from '../../test/fetch.ts';
import { cleanUp, testFolder } from '../../test/server.ts';
import { leadHosts } from '../preload.ts';
import { ownAddress } from '../rcon.ts';
import { serverJar, startPracticeDownloads } from './downloads.ts';
import { practiceJava } from './java.ts';
import { parseProperties } from './properties.ts';
import { readWorld } from './world.ts';
import { makePluginJar } from './zip.ts';

const ARGUMENTS = '-Xmx1024M -Xms1024M -Dstdout.encoding=UTF-8 -Dstderr.encoding=UTF-8 -jar server.jar nogui'.split(
  ' ',
);

/** It has no signals that a program could hear: each of them ends it at once. */
const isWindows = process.platform === 'win32';

let folder: string;
let host: string;

beforeEach(() => {
  folder = testFolder();
  host = ownAddress();
  mkdirSync(join(folder, 'plugins'));
  const files = {
    'server.jar': serverJar('26.1.2'),
    'eula.txt': 'eula=true\n',
    'server.properties': 'enable-rcon=true\nrcon.password=secret\nlevel-seed=C:\\\\home\nmotd=\\u4e16界\n',
    'ops.json': '[{"name":"Alice"}]',
    'plugins/AsPlayerBridge.jar': makePluginJar('AsPlayerBridge', '1.0'),
    'plugins/Mine.jar': makePluginJar('My Plugin', '2.1'),
  };
  for (const [file, content] of Object.entries(files)) writeFileSync(join(folder, file), content);
});
afterEach(cleanUp);

function start(words = '', args = ARGUMENTS) {
  writeFileSync(join(folder, 'practice.txt'), words);
  const game = spawn(practiceJava(), args, { cwd: folder, env: { ...process.env, RCON_HOST: host } });
  let printed = '';
  for (const stream of [game.stdout, game.stderr]) {
    stream.setEncoding('utf8').on('data', (text) => {
      printed += text;
    });
  }
  const output = () => printed;
  return { game, output, says: (text: string) => until(game, () => output().includes(text), output) };
}

/** Settles as soon as what the server prints makes it true. */
async function until(game: ChildProcess, isTrue: () => boolean, output: () => string) {
  const exit = once(game, 'exit').then(() => true);
  while (!isTrue()) {
    const data = once(game.stdout ?? game, 'data').then(() => false);
    if ((await Promise.race([data, exit])) && !isTrue()) throw new Error(`it ended:\n${output()}`);
  }
}

test('a server starts, answers, and saves its world at `stop` and at a signal', async () => {
  const first = start();
  await first.says('Done (');
  expect(first.output()).toMatch(/Enabling My_Plugin v2\.1\n.*Enabling PracticeGame v1\.0\n/);
  const properties = readFileSync(join(folder, 'server.properties'), 'utf8');
  expect(properties).toContain('motd=\\u4E16\\u754C\n');
  expect(parseProperties(properties).get('level-seed')).toBe('C:\\home');

  const console = await openRconConnection(host, 'secret');
  expect(await console.run('list')).toContain('online: Alice');
  expect(await console.run('asplayer')).toBe('Usage: /asplayer <player> <command>');
  await console.run('summon zombie');
  await first.says('🎮 summon zombie');

  // The ports are taken, so a second one ends.
  const second = start();
  expect(await once(second.game, 'exit')).toEqual([1, null]);
  expect(second.output()).toContain('FAILED TO BIND TO PORT');

  first.game.stdin.write('stop\n');
  expect(await once(first.game, 'exit')).toEqual([0, null]);
  const world = readWorld(join(folder, 'world'));
  expect(world).toMatchObject({ seed: 'C:\\home', saves: 1 });

  const third = start();
  await third.says('Done (');
  if (isWindows) third.game.stdin.write('stop\n');
  else third.game.kill('SIGTERM');
  expect(await once(third.game, 'exit')).toEqual([isWindows ? 0 : 143, null]);
  expect(readWorld(join(folder, 'world'))).toEqual({ ...world, saves: 2 });
});

test('words in practice.txt let it go wrong', async () => {
  const crash = start('crash');
  expect(await once(crash.game, 'exit')).toEqual([1, null]);
  expect(crash.output()).not.toContain('Done (');

  const split = start('split ignore-stop silent');
  await split.says('Done (');
  split.game.stdin.write('stop\n');
  split.game.kill();
  expect(await once(split.game, 'exit')).toEqual(isWindows ? [null, 'SIGTERM'] : [143, null]);

  const hang = start('hang');
  await hang.says('Starting minecraft server');
  if (!isWindows) hang.game.kill('SIGTERM');
  hang.game.kill('SIGKILL');
  expect(await once(hang.game, 'exit')).toEqual([null, 'SIGKILL']);
});

test('it refuses what Java or the game would refuse', async () => {
  const spoiled: [file: string, content: string | Uint8Array, reason: string][] = [
    ['server.properties', 'level-seed=C:\\users', 'Malformed \\uxxxx encoding'],
    ['server.properties', '', 'Done ('],
    ['world/level.dat', '{"id":"half"}', 'The world is damaged'],
    ['eula.txt', 'eula=false', 'You need to agree'],
    ['server.jar', serverJar('26.1.2').subarray(0, 5000), 'corrupt jarfile'],
  ];
  for (const [file, content, reason] of spoiled) {
    writeFileSync(join(folder, file), content);
    const { game, output, says } = start();
    await says(reason).catch(() => {});
    game.kill();
    if (game.exitCode === null) await once(game, 'close');
    expect(output()).toContain(reason);
  }
  const stranger = start('', ['-jar', 'server.jar']);
  expect(await once(stranger.game, 'exit')).toEqual([1, null]);
});

test('the services are found under their own names', async () => {
  const downloads = await startPracticeDownloads();
  leadHosts(downloads.hosts);
  const ask = async (url: string) => JSON.stringify(await (await fetch(url)).json());
  const addresses = /https:[^"]+/g;

  const builds = await ask('https://fill.papermc.io/v3/projects/paper/versions/1.21/builds');
  const jar = await fetch(builds.match(addresses)?.[1] ?? '');
  expect(Buffer.from(await jar.arrayBuffer()).equals(serverJar('1.21'))).toBe(true);
  const versions = await ask('https://api.modrinth.com/v2/project/viaversion/version');
  expect((await fetch(versions.match(addresses)?.[0] ?? '')).status).toBe(200);
  await downloads.close();
});
