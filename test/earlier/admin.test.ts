/** The page from which several accounts and the game servers of all sets are run. */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startPracticeDownloads } from '../../practice/minecraft/downloads.ts';
import { makeWorld, readWorld } from '../../practice/minecraft/world.ts';
import { usePractice } from '../browser.ts';
import { hands, startStudio } from '../editor/studio.ts';
import { gameEnvironment } from '../game-environment.ts';
import { closeLater, testFolder } from '../server.ts';
import { signIn } from '../sign-in.ts';
import { openEarlier } from './open-page.ts';

const program = usePractice(async () => {
  const downloads = await startPracticeDownloads();
  closeLater(downloads);
  const program = join(import.meta.dirname, 'accounts-process.ts');
  return startStudio({ program, env: gameEnvironment(downloads.hosts) });
});

const SET = '初見さん歓迎セット';
const SLOW = { timeout: 30_000 };

test('a set’s server is fetched and started, its console read, and a world brought in that only a whole one replaces', async () => {
  const own = await signIn(program.practice.url);
  const { page, press, card } = hands(await openEarlier(program, 'admin'));
  const server = card(SET);
  const button = (name: string) => server.getByRole('button', { name, exact: true });
  const question = page.getByRole('alertdialog');
  const asks = async (text: string, answer = 'OK') => {
    await expect.poll(() => question.textContent(), SLOW).toContain(text);
    await press(answer);
  };
  const is = (word: string) => server.getByRole('img', { name: word, exact: true }).waitFor(SLOW);

  await press('Minecraftサーバー');
  await server.getByText(SET).click();
  expect([await button('起動').isDisabled(), await button('停止').isDisabled()]).toEqual([true, true]);
  await button('ダウンロード (26.1.2)').click();
  await asks('EULAに同意します');
  await asks('エラー: TikTok IDとMinecraft IDを入力してください');
  expect(await server.getByRole('progressbar').count()).toBe(0);

  await own.ask('streamer/profile', { tiktokId: 'alice', minecraftUsername: 'Alice' });
  await button('ダウンロード (26.1.2)').click();
  await asks('EULAに同意します');
  await server.getByText('コンソール').click();
  await button('起動').click(SLOW);
  await is('稼働中');
  await server.getByRole('log').getByText('For help, type "help"').waitFor();

  const bring = async (path: string) => {
    await server.getByRole('textbox').fill(path);
    await button('インポート').click();
    if (path) await asks('既存のワールドデータは上書きされます。');
  };
  const sets = (await (await own.ask('mc-server/sets')).json()) as { setName: string; serverDir: string }[];
  const { serverDir = '' } = sets.find(({ setName }) => setName === SET) ?? {};
  const world = () => readWorld(join(serverDir, 'world'))?.id;
  const folder = testFolder();
  const castle = makeWorld(join(folder, 'castle'));
  await bring('');
  await asks('パスを入力してください');
  await bring(join(folder, 'castle'));
  await asks('インポート失敗: サーバーが停止中でないとインポートできません');
  await button('停止').click();
  await is('停止中');
  const before = world();
  writeFileSync(join(folder, 'torn.zip'), 'PK');
  await bring(join(folder, 'torn.zip'));
  await asks('インポート失敗: ');
  expect(world()).toBe(before);
  await bring(join(folder, 'castle'));
  await asks('ワールドをインポートしました');
  expect(world()).toBe(castle.id);
  expect(await server.getByRole('textbox').inputValue()).toBe('');
});

test('the accounts’ rules are made, changed, put in order and run, and a second press calls a run off', async () => {
  const page = await openEarlier(program, 'admin');
  const { card, onCard, press, pickGift, ruleNames } = hands(page);
  const sent: unknown[] = [];
  page.on('websocket', (line) =>
    line.on('framesent', ({ payload }) => {
      const [, text] = /^42(\[.*)$/s.exec(String(payload)) ?? [];
      if (text) sent.push(JSON.parse(text));
    }),
  );
  await page.reload();
  const account = (name: string) => page.getByRole('region', { name });
  const window = page.getByRole('dialog').filter({ hasText: 'トリガータイプ' });
  const isTold = async (text: string) => {
    await expect.poll(() => page.getByRole('alertdialog').textContent()).toContain(text);
    await press('OK');
  };
  await expect.poll(ruleNames).toEqual(['バラ', '挨拶', '<b>古い</b>']);

  await onCard('バラ', '実行');
  await card('バラ').getByRole('button', { name: '3s' }).click();
  await onCard('挨拶', '実行');
  await account('taro').getByRole('button', { name: '接続', exact: true }).click();
  await account('taro').getByRole('button', { name: '切断', exact: true }).waitFor();
  await page.getByRole('log').getByText('<i>hanako</i> 2').waitFor();
  expect(await page.getByRole('log').textContent()).not.toContain('<i>hanako</i> 1');

  await account('taro').getByRole('button', { name: 'アクションを追加' }).first().click();
  await window.getByLabel('アクション名').fill('新しい');
  await press('保存');
  await isTold('ギフト名を入力してください');
  await press('選択');
  await pickGift('Rose');
  await press('保存');
  await isTold('コマンドを1つ以上入力してください');
  await window.getByLabel('コマンド', { exact: true }).fill(' say new ');
  await press('保存');
  await expect.poll(() => card('新しい').textContent()).toContain('1コマンド say new');

  // What the page doesn't show of a rule is still there after a save.
  await card('挨拶').getByRole('button', { name: '挨拶' }).click();
  await window.getByLabel('アクション名').fill('ようこそ');
  await press('保存');
  await onCard('ようこそ', 'コピー');
  await expect
    .poll(() => sent.at(-1))
    .toMatchObject([
      'saveAction',
      { username: 'hanako', action: { name: 'ようこそ（コピー）', commands: ['say hi'], audio: { name: 'bell' } } },
    ]);
  await onCard('ようこそ', '上へ');
  await expect.poll(ruleNames).toEqual(['ようこそ', 'バラ', '<b>古い</b>', 'ようこそ（コピー）', '新しい']);

  await page.getByLabel('ログイン名 *').fill('jiro');
  await press('作成');
  await page.getByText('必須項目（*）をすべて入力してください').waitFor();
  await page.getByLabel('パスワード *').fill('secret');
  await press('作成');
  await page.getByText('エラーが発生しました').waitFor();
  expect(await page.getByLabel('ログイン名 *').inputValue()).toBe('jiro');

  // Whatever the page asks for first would sign it in again.
  await page.route('**/api/**', (route) => route.abort());
  await page.context().clearCookies();
  await page.reload();
  await page.waitForURL(`${program.practice.url}/`);
});
