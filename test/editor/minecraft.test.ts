/** The Minecraft server of the open set, as the streamer runs it from the editor. */
import { expect, test } from 'vitest';
import { startPracticeDownloads } from '../../practice/minecraft/downloads.ts';
import { makePluginJar } from '../../practice/minecraft/zip.ts';
import { usePractice } from '../browser.ts';
import { fetch } from '../fetch.ts';
import { gameEnvironment } from '../game-environment.ts';
import { closeLater } from '../server.ts';
import { hands, startStudio } from './studio.ts';

const studio = usePractice(async () => {
  const downloads = await startPracticeDownloads();
  closeLater(downloads);
  return startStudio({ env: gameEnvironment(downloads.hosts) });
});

const FIRST = 'はじめてのマイクラ耐久（5勝で終われる）';
const SLOW = { timeout: 30_000 };

async function post<Answer>(path: string, body: object = {}): Promise<Answer> {
  const headers = { 'content-type': 'application/json' };
  const request = { method: 'POST', headers, body: JSON.stringify(body) };
  return (await fetch(`${studio.practice.url}/api/${path}`, request)).json() as Promise<Answer>;
}

async function openGame(name: string) {
  const editor = hands(await studio.open('/', { width: 1280, height: 1400 }));
  const { page } = editor;
  /** What goes to the game server's routes. */
  const orders: object[] = [];
  page.on('request', (request) => {
    const [, deed] = /\/api\/mc-([\w/-]+)/.exec(request.url()) ?? [];
    if (deed && request.method() === 'POST' && request.postData()) orders.push({ deed, ...request.postDataJSON() });
  });
  await editor.openSet(name);
  return {
    ...editor,
    orders,
    question: () => page.getByRole('alertdialog').textContent(),
    button: (label: string) => page.getByRole('button', { name: label, exact: true }),
    tick: (label: string) => page.getByRole('checkbox', { name: label, exact: true }),
    seed: page.getByLabel('シード値（ワールドの地形）'),
  };
}

test('nothing that fails looks done, and nothing typed is lost', async () => {
  const editor = await openGame(FIRST);
  const { page, press, tick, fold, seed, news, orders } = editor;
  await fold('サーバー設定');
  await page.route('**/api/mc-chat', (route) =>
    route.request().method() === 'GET' ? route.abort() : route.continue(),
  );
  await fold('チャット設定');
  // What isn't known isn't stored along with it.
  await tick('入室').click();
  await expect.poll(() => tick('フォロー').isChecked()).toBe(true);
  expect(orders).toEqual([{ deed: 'chat', member: true }]);
  await page.unrouteAll();

  await seed.fill('大きな島');
  await studio.practice.crashServer();
  await press('8GB');
  await expect.poll(news).toContain('保存できませんでした（通信エラー）');
  await press('起動');
  await expect.poll(editor.question).toContain('エラー: 通信エラー');
  await press('OK');
  await tick('いいね').click();
  await expect.poll(news).toContain('マイクラ内チャットの設定を保存できませんでした（通信エラー）');
  await studio.practice.startServer();

  await expect.poll(news, SLOW).not.toContain('つながりません');
  const is = (label: string) => editor.button(label).getAttribute('aria-pressed');
  expect([await is('4GB'), await is('8GB'), await tick('いいね').isChecked()]).toEqual(['true', 'false', false]);
  expect(await seed.inputValue()).toBe('大きな島');
  await editor.goBack();
  await expect.poll(() => orders.at(-1)).toMatchObject({ deed: 'server/spec', levelSeed: '大きな島' });
  await editor.openSet(FIRST);
  await fold('サーバー設定');
  await expect.poll(() => seed.inputValue()).toBe('大きな島');
});

test('the open set’s server is started, set, given a plugin, stopped and reset, whatever set the phone runs', async () => {
  const editor = await openGame(FIRST);
  const { page, press, button, tick, fold, orders } = editor;
  await press('起動');
  await expect.poll(editor.question).toContain('エラー: TikTok IDとMinecraft IDを入力してください');
  await press('OK');
  await post('web/profile', { tiktokId: 'alice', minecraftUsername: 'Alice' });

  // It may last for a moment only, so each frame is looked at.
  const begins = page.waitForFunction(
    '[...document.querySelectorAll("button")].some(({ innerText }) => /^(起動中…|DL中 \\d+%)$/.test(innerText))',
  );
  await press('起動');
  await begins;
  await button('停止').waitFor(SLOW);
  await tick('遠くまで届く').click();
  await expect.poll(() => tick('遠くまで届く').isChecked()).toBe(true);
  await press('速く');
  await page.getByText('1秒に60個').waitFor();
  // The game's console is away for a moment.
  await page.route('**/plugin-settings', (route) => route.fulfill({ json: { running: true, available: false } }));
  await press('速く');
  await expect.poll(editor.news).toContain('保存できませんでした');
  await page.getByText('1秒に60個').waitFor();
  await page.unrouteAll();

  await fold('プラグイン');
  const jar = { name: 'Castle.jar', mimeType: 'application/java-archive', buffer: makePluginJar('Castle', '2.1') };
  const addPlugin = (file: typeof jar) => editor.chooseFile(() => press('.jar を選ぶ'), file);
  await addPlugin(jar);
  await page.getByText('Castle はサーバーを止めて起動し直すと動きます。').waitFor();
  await editor.onPanel('Minecraftサーバー', '外す');
  await expect.poll(() => page.getByText('Castle').count()).toBe(0);
  await addPlugin({ ...jar, buffer: Buffer.from('no plugin') });
  await page.getByText('マイクラのプラグイン（Paper 用の .jar）ではないため入れられません').waitFor();

  await press('停止');
  await button('起動').waitFor(SLOW);
  // The stopped server takes it at its next start.
  await press('埋める');
  await expect.poll(() => button('埋める').getAttribute('aria-pressed')).toBe('true');
  await fold('サーバー設定');
  await press('8GB');
  await editor.seed.fill('12345');

  const { localSetId } = await post<{ localSetId: number }>('web/sets/2/active');
  await press('ワールドリセット');
  await expect.poll(editor.question).toContain(`「${FIRST}」のワールドを初期状態に戻します。`);
  await page.getByRole('alertdialog').getByRole('button', { name: 'ワールドリセット' }).click();
  await button('停止').waitFor(SLOW);
  await expect.poll(() => button('埋める').getAttribute('aria-pressed')).toBe('true');
  const setId = localSetId === 1 ? 2 : 1;
  expect(orders).toContainEqual({ deed: 'server/reset', setId, force: false });
  expect(orders).toContainEqual({ deed: 'server/spec', setId, memoryMb: 8192 });
  expect(orders).toContainEqual({ deed: 'server/spec', setId, levelSeed: '12345' });
  expect(orders.filter((order) => 'setId' in order && order.setId !== setId)).toEqual([]);
});
