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
  return startStudio({ env: gameEnvironment(downloads.hosts) });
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
}, 60_000);
