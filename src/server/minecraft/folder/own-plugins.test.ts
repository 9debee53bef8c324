import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { deflateRawSync } from 'node:zlib';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makePluginJar, makeZip } from '../../../../practice/minecraft/zip.ts';
import { cleanUp, testFolder } from '../../../../test/server.ts';
import {
  add,
  applyPending,
  list,
  mcDirHasFiles,
  normName,
  type PluginLoadRecord,
  remove,
  userFiles,
} from './own-plugins.ts';
import { readPluginInfo } from './plugin-info.ts';

/** Files that a running server holds open, as on Windows. */
const held = vi.hoisted(() => new Set<string>());
/** Called before a file takes its place. */
const onMove = vi.hoisted(() => vi.fn());
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>();
  const refuse = (path: unknown) => {
    if (held.has(String(path))) throw Object.assign(new Error('EBUSY: resource busy'), { code: 'EBUSY' });
  };
  return {
    ...fs,
    rmSync(...args: Parameters<typeof fs.rmSync>) {
      refuse(args[0]);
      fs.rmSync(...args);
    },
    renameSync(...args: Parameters<typeof fs.renameSync>) {
      refuse(args[1]);
      onMove(args[1]);
      fs.renameSync(...args);
    },
  };
});

let serverDir: string;
const jarAt = (file: string) => join(serverDir, 'plugins', file);
const there = () => readdirSync(join(serverDir, 'plugins')).sort();
const listed = (run: PluginLoadRecord | null = null) => list(serverDir, run).map(({ file }) => file);

beforeEach(() => {
  serverDir = testFolder();
  mkdirSync(join(serverDir, 'plugins'));
  writeFileSync(jarAt('Game-1.jar'), makePluginJar('The Game', '1'));
});
afterEach(async () => {
  held.clear();
  onMove.mockReset();
  vi.useRealTimers();
  await cleanUp();
});

test('a jar tells its plugin, however it was packed', () => {
  const yml = "main: x\ndepend:\n  name: Other\nname : 'My Plugin'  # mine\nversion: 1.2 beta\n";
  const packed = deflateRawSync(yml);
  const deflated = makeZip({ 'sub/plugin.yml': 'name: Inner', 'plugin.yml': packed });
  // The entry's line in the directory, where it says how and to what length it is packed.
  const line = deflated.lastIndexOf('PK\x01\x02');
  deflated.writeUInt16LE(8, line + 10);
  const end = makeZip({ 'plugin.yml': yml });
  end.writeUInt16LE(65_535, end.length - 2);
  const info = { name: 'My Plugin', version: '1.2 beta' };
  expect(readPluginInfo(makeZip({ 'plugin.yml': yml }))).toEqual(info);
  expect(readPluginInfo(deflated)).toEqual(info);
  expect(readPluginInfo(Buffer.concat([end, Buffer.alloc(65_535)]))).toEqual(info);
  expect(readPluginInfo(makeZip({ 'paper-plugin.yml': 'name: A', 'plugin.yml': 'name: B' }))?.name).toBe('A');
  // Read anew from every blank, this would hold the program up for longer than the test may take.
  expect(readPluginInfo(makeZip({ 'plugin.yml': `name: A${' '.repeat(200_000)}B` }))?.name).toHaveLength(200_002);

  const bomb = makeZip({ 'plugin.yml': deflateRawSync(`name: x\n${' '.repeat(2_000_000)}`) });
  bomb.writeUInt16LE(8, bomb.lastIndexOf('PK\x01\x02') + 10);
  const none = [
    Buffer.alloc(0),
    Buffer.from('PK\x05\x06'),
    Buffer.alloc(100, 'PK\x05\x06'),
    deflated.subarray(0, -30),
    makeZip({ 'sub/plugin.yml': yml }),
    makeZip({ 'plugin.yml': 'version: 1' }),
    bomb,
  ];
  for (const jar of none) expect(readPluginInfo(jar)).toBeNull();
});

test('what would clash with the game or the common plugins is refused', async () => {
  const mine = makePluginJar('Mine', '1');
  const cases: [file: string, jar: Buffer, reason: string][] = [
    ['x.zip', mine, '.jar のファイルを選んでください'],
    ['.jar', mine, '.jar のファイルを選んでください'],
    [`${'x'.repeat(117)}.jar`, mine, '.jar のファイルを選んでください'],
    ['a.jar', Buffer.alloc(0), 'ファイルが空です'],
    ['a.jar', Buffer.alloc(104_857_601), 'ファイルが大きすぎます（100MB まで）'],
    ['a.jar', makeZip({ a: '' }), 'マイクラのプラグイン（Paper 用の .jar）ではないため入れられません'],
    [
      'a.jar',
      makePluginJar('ViaVersion', '9'),
      'ViaVersion は Plumivo がいつも入れている部品なので、入れなくても動きます',
    ],
    ['../game-1.JAR', mine, 'game-1.JAR はこの企画で使っているため入れ替えられません'],
    ['a.jar', makePluginJar('the game', '2'), 'The Game はこの企画ですでに使っているため入れられません'],
  ];
  for (const [file, jar, reason] of cases) await expect(add(serverDir, file, jar)).rejects.toThrow(reason);

  expect((await add(serverDir, 'C:\\mods\\ViaVersion-1.jar', mine)).file).toBe('my-ViaVersion-1.jar');
  expect((await add(serverDir, 'Con.v2.jar', mine)).file).toBe('my-Con.v2.jar');
  rmSync(jarAt('Game-1.jar'));
  await expect(add(serverDir, 'b.jar', mine)).rejects.toThrow('このセットはまだ一度も起動していません');
  expect(there()).toEqual(['my-Con.v2.jar']);
});

test('a new version takes the place of the old one, at the next start while the server holds that', async () => {
  await add(serverDir, 'mine-1.jar', makePluginJar('My Plugin', '1'));
  await add(serverDir, 'mine-2.jar', makePluginJar('My_Plugin', '2'));
  expect(there()).toEqual(['Game-1.jar', 'mine-2.jar']);

  held.add(jarAt('mine-2.jar'));
  await expect(add(serverDir, 'Mine-2.jar', makePluginJar('My Plugin', '3'))).rejects.toThrow(
    'サーバーがこのファイルを使っています。サーバーを止めてから、もう一度入れてください',
  );
  expect(list(serverDir, null)).toMatchObject([{ file: 'mine-2.jar', version: '2' }]);
  expect(readPluginInfo(readFileSync(jarAt('mine-2.jar')))?.version).toBe('2');
  await add(serverDir, 'mine-3.jar', makePluginJar('My Plugin', '3'));
  expect(there()).toEqual(['Game-1.jar', 'mine-2.jar', 'mine-3.jar']);
  expect(listed()).toEqual(['mine-3.jar']);

  const log = vi.fn();
  await applyPending(serverDir, log);
  expect(log).not.toHaveBeenCalled();
  held.clear();
  await applyPending(serverDir, log);
  expect(log.mock.calls).toEqual([['  🗑️ 自分で入れたプラグインを外しました: mine-2.jar']]);
  expect(there()).toEqual(['Game-1.jar', 'mine-3.jar']);

  // On Windows both names are one file.
  expect((await add(serverDir, 'MINE-3.jar', makePluginJar('My Plugin', '4'))).file).toBe('mine-3.jar');
  expect(there()).toEqual(['Game-1.jar', 'mine-3.jar']);
});

test('no moment leaves a jar that the streamer could never take off', async () => {
  const listedBefore = vi.fn();
  onMove.mockImplementation((path) => path === jarAt('mine.jar') && listedBefore([...userFiles(serverDir)]));
  await add(serverDir, 'mine.jar', makePluginJar('Mine', '1'));
  expect(listedBefore.mock.calls).toEqual([[['mine.jar']]]);
  expect(readdirSync(serverDir).sort()).toEqual(['plugins', 'qvr-user-plugins.json']);
});

test('only the streamer’s own plugins can be taken off', async () => {
  await add(serverDir, 'mine.jar', makePluginJar('Mine', '1'));
  await add(serverDir, 'lost.jar', makePluginJar('Lost', '1'));
  for (const file of ['Game-1.jar', 'constructor', '../plugins/mine.jar']) {
    await expect(remove(serverDir, file)).rejects.toThrow('自分で入れたプラグインだけ外せます');
  }
  held.add(jarAt('mine.jar'));
  expect(await remove(serverDir, 'mine.jar')).toEqual({ pending: true });
  rmSync(jarAt('lost.jar'));
  expect(listed()).toEqual([]);
  expect(await remove(serverDir, 'lost.jar')).toEqual({ pending: false });
  held.clear();
  expect(await remove(serverDir, 'mine.jar')).toEqual({ pending: false });
  expect(there()).toEqual(['Game-1.jar']);
});

test('the list marks what this run came too early for, and what it didn’t load', async () => {
  vi.useFakeTimers({ now: 1000, toFake: ['Date'] });
  await add(serverDir, 'b.jar', makePluginJar('Broken', ''));
  await add(serverDir, 'a.jar', makePluginJar('A Good One', '2'));
  vi.setSystemTime(3000);
  await add(serverDir, 'n.jar', makePluginJar('New', '1'));
  const run = { active: true, runStartedAt: 2000, doneSeen: false, enabled: new Set([normName('A_Good_One')]) };
  const marks = (state: PluginLoadRecord | null) =>
    Object.fromEntries(list(serverDir, state).map(({ file, isNew, bad }) => [file, `${isNew} ${bad}`]));

  expect(marks(null)).toEqual({ 'a.jar': 'false false', 'b.jar': 'false false', 'n.jar': 'false false' });
  expect(marks(run)).toEqual({ 'a.jar': 'false false', 'b.jar': 'false false', 'n.jar': 'true false' });
  expect(marks({ ...run, doneSeen: true })['b.jar']).toBe('false true');
  expect(marks({ ...run, doneSeen: true, active: false })).toEqual({
    'a.jar': 'false false',
    'b.jar': 'false true',
    'n.jar': 'false false',
  });
});

test('a folder is empty only when nothing but common plugins and the streamer’s own are in it', async () => {
  const plugins = join(serverDir, 'plugins');
  await add(serverDir, 'mine.jar', makePluginJar('Mine', '1'));
  expect(mcDirHasFiles(plugins)).toBe(true);
  rmSync(jarAt('Game-1.jar'));
  writeFileSync(jarAt('ViaVersion-5.4.0.jar'), '');
  expect(mcDirHasFiles(plugins)).toBe(false);
  writeFileSync(join(serverDir, 'qvr-user-plugins.json'), '{');
  expect(mcDirHasFiles(plugins)).toBe(true);
  expect(mcDirHasFiles(join(serverDir, 'world'))).toBe(false);
  // It can't be read: nothing may take its place.
  writeFileSync(join(serverDir, 'world'), '');
  expect(mcDirHasFiles(join(serverDir, 'world'))).toBe(true);
  // The streamer plays in another one.
  writeFileSync(join(serverDir, 'server.properties'), 'level-name=config');
  expect(mcDirHasFiles(join(serverDir, 'world'))).toBe(false);
});
