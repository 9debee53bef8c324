import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type PracticeDownloads, serverJar, startPracticeDownloads } from '../../../../practice/minecraft/downloads.ts';
import { makePluginJar } from '../../../../practice/minecraft/zip.ts';
import { leadHosts } from '../../../../practice/preload.ts';
import { held } from '../../../../test/held-files.ts';
import { cleanUp, testFolder } from '../../../../test/server.ts';
import { createServerFolders, type ServerFolders } from './index.ts';

vi.mock('node:fs', async (original) => (await import('../../../../test/held-files.ts')).withScanner(await original()));

const JAR = '/jars/paper-26.1.2-12.jar';
const BUILDS = '/v3/projects/paper/versions/26.1.2/builds';

let root: string;
let serverDir: string;
let downloads: PracticeDownloads;
let log: string[];
let percents: number[];
let folders: ServerFolders;
const config = { AUTH_UI_LANG: 'en', PLUGINS_SRC: '', PROGRAM_DIR: '', USER_DATA: '' };

beforeAll(async () => {
  downloads = await startPracticeDownloads();
  leadHosts(downloads.hosts);
});
afterAll(() => downloads.close());

beforeEach(() => {
  root = testFolder();
  serverDir = join(root, 'servers', '1');
  log = [];
  percents = [];
  Object.assign(config, { PLUGINS_SRC: join(root, 'shipped'), PROGRAM_DIR: root, USER_DATA: root, AUTH_UI_LANG: 'en' });
  put('shipped/common/AsPlayerBridge-2.1.jar', makePluginJar('AsPlayerBridge', '2.1'));
  folders = createServerFolders({ config, rcon: { RCON_PASSWORD: 'secret' } } as never);
  downloads.requests.length = 0;
});
afterEach(async () => {
  vi.useRealTimers();
  await cleanUp();
});

/** For the rest of the test. */
function answer(...[path, how]: Parameters<PracticeDownloads['answer']>) {
  downloads.answer(path, how);
  onTestFinished(() => downloads.answer(path, null));
}

function put(path: string, content: string | Uint8Array) {
  const file = join(root, path);
  mkdirSync(join(file, '..'), { recursive: true });
  writeFileSync(file, content);
}
const tell = (line: string) => void log.push(line);
const read = (file: string) => readFileSync(join(serverDir, file), 'utf8');
const plugins = () => readdirSync(join(serverDir, 'plugins')).sort();

function setUp(signal = new AbortController().signal) {
  const progress = (percent: number) => void percents.push(percent);
  return folders.setUp(serverDir, { mcVersion: '26.1.2', spec: null, log: tell, progress, signal });
}

test('a new server gets the newest finished build and all that it needs', async () => {
  put('public/server-icon.png', 'icon');
  await setUp();
  expect(readFileSync(join(serverDir, 'server.jar'))).toEqual(serverJar('26.1.2'));
  expect(readdirSync(serverDir).sort()).toEqual([
    'eula.txt',
    'plugins',
    'server-icon.png',
    'server.jar',
    'server.properties',
  ]);
  expect(read('eula.txt')).toMatch(/^#By .*\n#\(https:.*\)\neula=true\n$/);
  expect(plugins()).toEqual(['AsPlayerBridge-2.1.jar']);
  expect([percents[0], percents.at(-1)]).toEqual([0, 100]);
  expect(percents).toEqual(percents.toSorted((a, b) => a - b));
  expect(log).toContain('Paper ビルド 12 (paper-26.1.2-12.jar) を使用します');
  expect(log.join()).not.toContain('secret');
});

test('a server that is fetched again keeps what the streamer has set', async () => {
  const own = { 'server.properties': 'white-list=true\nlevel-name=castle\n', 'server-icon.png': 'mine' };
  for (const [file, text] of Object.entries(own)) put(`servers/1/${file}`, text);
  put('public/server-icon.png', 'icon');
  await setUp();
  expect(Object.keys(own).map(read)).toEqual(Object.values(own));
});

test('a failed download leaves no server, not even an earlier one', async () => {
  const build = (channel: string) => [{ id: 1, channel, downloads: { 'server:default': {} } }];
  const cases: [path: string, answer: Parameters<PracticeDownloads['answer']>[1], reason: string | RegExp][] = [
    [JAR, 'cut', /./],
    [JAR, { status: 200, html: 'x' }, 'ダウンロードしたファイルを確かめられませんでした'],
    [JAR, { status: 404 }, 'HTTP 404'],
    [BUILDS, { status: 200, json: [] }, 'Paper 26.1.2 のビルドが見つかりません'],
    [BUILDS, { status: 200, html: 'Sign in' }, 'Wi-Fiのログイン画面'],
    [BUILDS, { status: 200, json: build('BETA') }, 'Paper 26.1.2 の STABLE ビルドが見つかりません'],
    [BUILDS, { status: 200, json: build('STABLE') }, 'Paper 26.1.2 のダウンロードURLが取得できませんでした'],
  ];
  for (const [path, how, reason] of cases) {
    put('servers/1/server.jar', 'old');
    answer(path, how);
    await expect(setUp()).rejects.toThrow(reason);
    expect(readdirSync(serverDir)).toEqual([]);
    answer(path, null);
  }
});

test('a server that a virus scanner takes at once is told as that', async () => {
  vi.spyOn(log, 'push').mockImplementation((line) => {
    if (line.includes('ダウンロード完了')) rmSync(join(serverDir, 'server.jar.tmp'));
    return 0;
  });
  await expect(setUp()).rejects.toThrow('ウイルス対策ソフト');
});

test('a download ends when nothing arrives for a minute, and at once when nobody wants it any more', async () => {
  answer(JAR, 'never');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const dead = expect(setUp()).rejects.toThrow('ダウンロードが止まりました（60秒データが来ません）');
  await vi.waitFor(() => expect(downloads.requests).toContain(JAR));
  vi.advanceTimersByTime(60_000);
  await dead;

  const stop = new AbortController();
  const stopped = expect(setUp(stop.signal)).rejects.toThrow('stopped');
  await vi.waitFor(() => expect(downloads.requests.filter((path) => path === JAR)).toHaveLength(2));
  stop.abort(new Error('stopped'));
  await stopped;
  expect(readdirSync(serverDir)).toEqual([]);
});

test('newer plugins for other versions of the game replace the shipped ones at the same start', async () => {
  const { signal } = new AbortController();
  put('shipped/common/ViaVersion-5.0.jar', 'old');
  put('shipped/common/ViaBackwards-5.0.jar', 'old');
  put('shipped/common/notes.txt', '');
  put('plugins-cache/common/ViaVersion-5.3.jar', 'newer');
  put('servers/1/plugins/ViaVersion-5.0.jar', 'old');
  put('servers/1/plugins/AsPlayerBridge.jar', 'from an archive');
  put('servers/1/plugins/Game.jar', 'game');
  answer('/plugins/ViaBackwards-5.4.0.jar', 'cut');

  await folders.updateViaPlugins('26.1.2', tell, signal);
  expect(readdirSync(join(root, 'plugins-cache', 'common'))).toEqual(['ViaVersion-5.4.0.jar']);
  expect(log.at(-1)).toMatch(/^⚠️ Via系の更新チェックに失敗しました。同梱版を使用します \(viabackwards: .+\)$/);

  log = [];
  await folders.prepare(serverDir, { mcVersion: '26.1.2', spec: null, usernames: [], log: tell });
  expect(plugins()).toEqual(['AsPlayerBridge-2.1.jar', 'Game.jar', 'ViaBackwards-5.0.jar', 'ViaVersion-5.4.0.jar']);
  expect(log).toContain('  配置: ViaVersion-5.4.0.jar（キャッシュ）');
  expect(log).toContain('  🗑️ 旧バージョンを削除しました: AsPlayerBridge.jar');
  expect(folders.gamePlugins(serverDir)).toEqual(['Game.jar']);

  log = [];
  answer('/plugins/ViaBackwards-5.4.0.jar', null);
  await folders.updateViaPlugins('1.21', tell, signal);
  expect(log[0]).toBe('  ViaVersion-5.4.0.jar はキャッシュ済みです。スキップします');
  expect(log.at(-1)).toBe('  ✅ ViaBackwards-5.4.0.jar をダウンロードしました');
  log = [];
  await folders.prepare(serverDir, { mcVersion: '26.1.2', spec: null, usernames: [], log: tell });
  expect(log.filter((line) => line.startsWith('  配置'))).toEqual(['  配置: ViaBackwards-5.4.0.jar（キャッシュ）']);
});

test('only the jar that was asked for gets into the cache', async () => {
  const { signal } = new AbortController();
  const offer = (file: object) =>
    answer('/v2/project/viaversion/version', {
      status: 200,
      json: [{ files: [{ url: 'https://api.modrinth.com/plugins/ViaVersion-5.4.0.jar', ...file }] }],
    });
  for (const filename of ['../ViaVersion-5.jar', 'ViaVersion-/../../x.jar', 'Other-5.jar', 'ViaVersion-5.exe', 5]) {
    offer({ filename });
    await folders.updateViaPlugins('26.1.2', tell, signal);
    expect(log).toContainEqual(expect.stringContaining('viaversion: ダウンロード可能なファイルが見つかりません'));
    log = [];
  }
  offer({ filename: 'ViaVersion-5.jar', hashes: { sha512: 'other' } });
  await folders.updateViaPlugins('26.1.2', tell, signal);
  expect(log[1]).toContain('ダウンロードしたファイルを確かめられませんでした');
  expect(readdirSync(join(root, 'plugins-cache', 'common'))).toEqual(['ViaBackwards-5.4.0.jar']);
});

test('a start that is given up waits for no plugin', async () => {
  answer('/v2/project/viaversion/version', 'never');
  const stop = new AbortController();
  const update = folders.updateViaPlugins('26.1.2', tell, stop.signal);
  await vi.waitFor(() => expect(downloads.requests).toHaveLength(1));
  stop.abort();
  await update;
  expect(downloads.requests).toHaveLength(1);
  expect(log).toEqual([]);
});

test('each start names the operators and the language, and lightens the server once it has its files', async () => {
  mkdirSync(serverDir, { recursive: true });
  const prepare = (usernames: string[]) => {
    log = [];
    return folders.prepare(serverDir, { mcVersion: '26.1.2', spec: null, usernames, log: tell });
  };
  await prepare([' abc ', '', 'Bob']);
  expect(read('ops.json')).toContain('"uuid": "3d5cec06-bd15-31fa-982f-5dac8c06f1c7",\n    "name": "abc",');
  expect(JSON.parse(read('ops.json'))).toMatchObject([{ level: 4 }, { name: 'Bob', bypassesPlayerLimit: false }]);
  expect(read('qvr-lang.txt')).toBe('en\n');
  expect(log.filter((line) => line.includes('未生成'))).toHaveLength(2);

  put('servers/1/config/paper-world-defaults.yml', 'collisions:\n  max-entity-collisions: 8 # mine\n');
  const ranges = ['animals: 32', 'flying-monsters: 32', '', 'animals-more: 5', 'misc: 16'].map(
    (line) => `      ${line}`,
  );
  const tracking = '    entity-tracking-range:\n      animals: 96\n';
  put('servers/1/spigot.yml', `    entity-activation-range:\n${ranges.join('\n')}\n${tracking}`);
  config.AUTH_UI_LANG = 'en-US';
  await prepare([]);
  expect(JSON.parse(read('ops.json'))).toHaveLength(2);
  expect(read('qvr-lang.txt')).toBe('ja\n');
  expect(read('config/paper-world-defaults.yml')).toBe('collisions:\n  max-entity-collisions: 2 # mine\n');
  const lighter = ['animals: 16', 'flying-monsters: 16', '', 'animals-more: 5', 'misc: 8'].map(
    (line) => `      ${line}`,
  );
  expect(read('spigot.yml')).toBe(`    entity-activation-range:\n${lighter.join('\n')}\n${tracking}`);
  await prepare([]);
  expect(log.slice(-2)).toEqual([
    'ℹ️ max-entity-collisions は既に2のためスキップ',
    'ℹ️ spigot.yml は既に目標値のためスキップ',
  ]);
});

test('a start waits for an operators’ file that a virus scanner holds, and needs it only when somebody is new', async () => {
  mkdirSync(serverDir, { recursive: true });
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  onTestFinished(() => void vi.restoreAllMocks());
  const order = { mcVersion: '26.1.2', spec: null, usernames: ['Alice'], log: tell };
  held.ending = 'ops.json';
  held.times = 15;
  await folders.prepare(serverDir, order);
  expect(read('ops.json')).toContain('Alice');
  held.times = Number.POSITIVE_INFINITY;
  await folders.prepare(serverDir, order);
  held.times = 0;
});

test('plugin sets are the other folders beside the common plugins', () => {
  put('shipped/b/x.jar', '');
  put('shipped/a/x.jar', '');
  expect(folders.listPluginSetKeys()).toEqual(['a', 'b']);
  expect(existsSync(join(root, 'servers'))).toBe(false);
});
