import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { startPracticeDownloads } from '../practice/minecraft/downloads.ts';
import { makeWorld, readWorld } from '../practice/minecraft/world.ts';
import { startPracticeSite } from '../practice/site.ts';
import type { ActionSet } from '../src/rules/records.ts';
import { gameEnvironment } from './game-environment.ts';
import { cleanUp, closeLater, startTestServer, testFolder } from './server.ts';
import { type OwnPage, signIn } from './sign-in.ts';

afterEach(cleanUp);

/** The streamer sets off by hand what a follow does in this set. */
async function runFollowRule(own: OwnPage, setId: number) {
  const page = own.connect();
  closeLater(page);
  const { sets } = await new Promise<{ sets: ActionSet[] }>((resolve) => page.once('streamerUpdate', resolve));
  const rules = sets.find(({ id }) => id === setId)?.actions;
  const rule = rules?.find(({ triggerType }) => triggerType === 'follow');
  page.emit('manualExecute', { username: 'local-user', actionId: rule?.id });
}

test('a new streamer presses start, and gifts reach the game; reset, import and the end keep the worlds', async () => {
  const site = await startPracticeSite({ token: 'test-token' });
  const downloads = await startPracticeDownloads();
  const env = gameEnvironment(downloads.hosts);
  const server = await startTestServer({ env: { ...env, QVR_SITE_URL: site.url } });
  const own = await signIn(server.url);
  const page = own.connect();
  closeLater(page, site, downloads);

  /** What the page hears of the game servers. */
  let heard: [event: string, news: Record<string, unknown>][] = [];
  page.onAny((event: string, news) => event.startsWith('mc') && heard.push([event, news]));
  const hears = (event: string, news: object) =>
    vi.waitFor(() => expect(heard).toContainEqual([event, expect.objectContaining(news)]), 20_000);
  const statesOf = (setId: number) => {
    const news = heard.filter(([event, news]) => event === 'mcStatus' && news.setId === setId);
    return [...new Set(news.map(([, { status }]) => status))];
  };
  const ask = async (path: string, body?: object): Promise<[status: number, answer: unknown]> => {
    const response = await own.ask(path, body);
    return [response.status, await response.json()];
  };
  const press = (button: string, order: object) => {
    heard = [];
    return ask(`mc-server/${button}`, order);
  };
  const accepted = [200, { success: true }];
  const running = (setId: number) => hears('mcStatus', { setId, status: 'running' });
  const folderOf = (setId: number) => join(server.userData, 'servers', String(setId));
  const worldOf = (setId: number) => readWorld(join(folderOf(setId), 'world'));
  const practise = (setId: number, words: string) => writeFileSync(join(folderOf(setId), 'practice.txt'), words);

  const [first, second] = await vi.waitFor(async () => {
    const [, sets] = (await ask('mc-server/sets')) as [number, { setId: number }[]];
    expect(sets).toHaveLength(2);
    return sets.map(({ setId }) => setId) as [number, number];
  }, 10_000);

  const names = 'TikTok IDとMinecraft IDを入力してください（右上のアイコンから設定できます）';
  expect(await press('start', { setId: first })).toEqual([400, { error: names }]);
  // Not everybody is on TikTok.
  await ask('live/youtube/config', { channelId: '@alice' });
  const player = 'Minecraft IDを入力してください（右上のアイコンから設定できます）';
  expect(await press('start', { setId: first })).toEqual([400, { error: player }]);
  await ask('web/profile', { minecraftUsername: 'Alice' });
  expect(await press('start', { setId: first })).toEqual([200, { success: true, autoDownload: true }]);
  await running(first);
  await hears('mcServerLog', { msg: expect.stringContaining('Enabling AsPlayerBridge v') });
  await hears('mcServerLog', { msg: expect.stringContaining('🎮 op Alice') });
  await runFollowRule(own, first);
  await hears('mcServerLog', { msg: expect.stringContaining('🎮 asplayer Alice ') });
  practise(first, 'renamed');
  await runFollowRule(own, first);
  const unreadable = /効いていないようです: asplayer Alice (.+) ← Incorrect argument for command \1<--\[HERE\]/;
  await vi.waitFor(() => expect(server.sessionLog()).toMatch(unreadable), 10_000);
  // From the first press to the game, the start button never comes back.
  expect(statesOf(first)).toEqual(['starting', 'downloading', 'running']);

  expect(await press('start', { setId: first })).toEqual(accepted);
  const already = '❌ サーバー起動エラー: サーバーはすでに起動中またはダウンロード中です';
  await hears('mcServerError', { setId: first, message: already });

  // A world that the streamer brings along, for the other set. One server makes way for the other.
  const worldPath = join(testFolder(), 'castle');
  const castle = makeWorld(worldPath);
  expect(await press('import-world', { setId: second, worldPath })).toEqual(accepted);
  await press('download', { setId: second });
  await hears('mcStatus', { setId: second, status: 'stopped' });
  // Stopped before there is a process: no failure, and nothing starts after all.
  downloads.answer('/v2/project/viaversion/version', 'never');
  await press('start', { setId: second });
  await hears('mcStatus', { setId: second, phase: 'プラグイン更新中…' });
  expect(statesOf(second)).toEqual(['starting']);
  expect(await ask('mc-server/stop', { setId: second })).toEqual(accepted);
  await hears('mcStatus', { setId: second, status: 'stopped' });
  expect(heard.some(([event]) => event === 'mcServerError')).toBe(false);
  downloads.answer('/v2/project/viaversion/version', null);
  // In this game the streamer plays in a team.
  practise(second, 'team');
  await press('start', { setId: second });
  await running(second);
  await hears('mcServerLog', { msg: expect.stringContaining('🎮 op Alice') });
  expect(worldOf(first)).toMatchObject({ saves: 1 });
  const stopped = 'サーバーが停止中でないとインポートできません';
  expect(await press('import-world', { setId: second, worldPath })).toEqual([400, { error: stopped }]);
  expect(worldOf(second)).toEqual(castle);

  expect(await press('reset', { setId: second })).toEqual(accepted);
  // The old game may be told of once more before it ends.
  await vi.waitFor(() => expect([undefined, castle.id]).not.toContain(worldOf(second)?.id), 20_000);

  // The streamer closes the program.
  expect(await server.stop()).toBe(0);
  expect(worldOf(second)).toMatchObject({ saves: 1 });
});

test('a game that outlives the program still gets its gifts, also after somebody has pressed start', async () => {
  const site = await startPracticeSite({ token: 'test-token' });
  const downloads = await startPracticeDownloads();
  closeLater(site, downloads);
  const env = gameEnvironment(downloads.hosts);
  const options = { userData: testFolder(), env: { ...env, QVR_SITE_URL: site.url } };
  const first = await startTestServer(options);
  let own = await signIn(first.url);
  const read = async (path: string) => (await own.ask(path)).json();
  const [{ setId }] = await vi.waitFor(async () => {
    const sets = (await read('mc-server/sets')) as [{ setId: number }];
    expect(sets).toHaveLength(2);
    return sets;
  }, 10_000);
  await own.ask('streamer/profile', { tiktokId: 'alice', minecraftUsername: 'Alice' });
  await own.ask('mc-server/start', { setId });
  const isPlaying = async () => expect(await read('player-state')).toMatchObject({ code: 'A', resolvedName: 'Alice' });
  await vi.waitFor(isPlaying, 20_000);
  first.process.kill('SIGKILL');

  const second = await startTestServer(options);
  own = await signIn(second.url);
  await vi.waitFor(isPlaying, 10_000);
  await own.ask('mc-server/start', { setId });
  await vi.waitFor(() => expect(second.sessionLog()).toContain('ポートの競合でサーバーを起動できませんでした'), 20_000);
  await runFollowRule(own, setId);
  await vi.waitFor(() => expect(second.sessionLog()).toContain('⚡ 実行: asplayer Alice'), 10_000);
  await isPlaying();
});
