/** From something ready-made to a set that opens. */
import { expect, test } from 'vitest';
import { usePractice } from '../browser.ts';
import { hands, startStudio } from '../editor/studio.ts';
import { openEarlier } from './open-page.ts';

const program = usePractice(startStudio);

async function openGames() {
  const page = await openEarlier(program, 'streamer');
  const hand = hands(page);
  await hand.press('ゲーム');
  const window = page.getByRole('dialog');
  return {
    ...hand,
    window,
    beside: (list: string, row: string) =>
      page.getByRole('navigation', { name: list }).getByRole('button', { name: row }).click(),
    inWindow: (button: string) => window.getByRole('button', { name: button }).click(),
    windowText: async () => (await window.allTextContents()).join(''),
  };
}

test('a template becomes a set that opens, and one that fails says why and leaves nothing', async () => {
  const { beside, inWindow, windowText, window, title, goBack, setNames } = await openGames();
  await beside('テンプレート', 'Minecraft');
  await inWindow('建築');
  await expect.poll(windowText).toContain('この種別のテンプレートがありません');
  await inWindow('アスレチック');
  await inWindow('このテンプレートで作成');
  await expect.poll(windowText).toContain('ワールドをダウンロード中…');
  await expect.poll(title, { timeout: 20_000 }).toBe('天空アスレ');
  expect(await window.count()).toBe(0);

  await goBack();
  await beside('テンプレート', 'すべてのテンプレート');
  await inWindow('崩れた遺跡');
  await inWindow('このテンプレートで作成');
  await expect.poll(windowText, { timeout: 20_000 }).toContain('ファイルのダウンロードに失敗しました');
  await inWindow('閉じる');
  expect(await setNames()).toContain('天空アスレ');
  expect(await setNames()).not.toContain('崩れた遺跡');
});

test('a poster leads to the ways to play its game, and a preset gives a new set its name', async () => {
  const { beside, inWindow, windowText, title, press } = await openGames();
  await beside('テンプレート', 'All Game mods');
  await inWindow('Minecraft');
  await expect.poll(windowText).toContain('アスレチック');
  await inWindow('閉じる');

  await beside('ゲームプリセット', 'Pavlok');
  await expect.poll(windowText).toContain('プリセットなし');
  await inWindow('閉じる');
  await beside('ゲームプリセット', 'Minecraft');
  await expect.poll(windowText).toContain('プラグインなし');
  await press('新しいプリセットを作成');
  await expect.poll(title).toBe('共通');
});
