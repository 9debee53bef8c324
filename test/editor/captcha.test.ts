/** Viewers' captchas, from a rule in the editor to the streamer's screen. */
import { expect, test } from 'vitest';
import { usePractice } from '../browser.ts';
import { hands, startStudio } from './studio.ts';

const SET = '雑談のときの荒ぶるニワトリ';

const studio = usePractice(startStudio);

/** Those that the shell was to lay over the game, by their seconds. */
const posed = () => {
  const url = `${studio.practice.site.url}/captcha`;
  const all = studio.practice.toShell as { type?: string; url?: string; sec?: number }[];
  return all.filter((message) => message.type === 'captcha-open' && message.url === url).map(({ sec }) => sec);
};

test('a rule poses a captcha as its card says, and the card tries it out', async () => {
  const editor = hands(await studio.open('/', { width: 1280, height: 900 }));
  const { page, press } = editor;
  const dialog = page.getByRole('dialog', { name: /アクション/ });
  const pressIn = (name: string) => dialog.getByRole('button', { name, exact: true }).click();
  const addCaptcha = async () => {
    await page.getByTitle('アクションを追加').first().click();
    await pressIn('追加');
    await pressIn('妨害');
    await dialog.getByRole('button', { name: '普通のCaptcha' }).click();
  };
  await editor.openSet(SET);
  await addCaptcha();
  await pressIn('設定を開く');
  await press('移る');

  const card = editor.card('普通のCaptcha');
  await card.getByLabel('答える時間').first().fill('25');
  await card.getByText('反映').waitFor();
  await editor.onCard('普通のCaptcha', 'テスト送信');
  await card.getByText('パソコンの全画面に出しました').waitFor();
  await expect.poll(posed).toEqual([25]);

  await press('ゲーム');
  await editor.openSet(SET);
  await addCaptcha();
  await dialog.getByText('カードの設定で出ます（3問・25秒）').waitFor();
  await dialog.getByRole('textbox', { name: 'アクション名' }).fill('足止め');
  await pressIn('保存');
  await editor.onCard('足止め', '実行');
  await expect.poll(posed).toEqual([25, 25]);
});

test('an effect poses one captcha, the one that was chosen last', async () => {
  const { toShell } = studio.practice;
  toShell.length = 0;
  const editor = hands(await studio.open('/', { width: 1280, height: 900 }));
  await editor.press('オーバーレイ');
  await editor.press('演出');
  await editor.press('新しい演出');
  const dialog = editor.page.getByRole('dialog');
  const press = (name: string) => dialog.getByRole('button', { name }).click();
  for (const name of ['アイコンCaptcha', '普通のCaptcha']) {
    await press('追加');
    await dialog.getByRole('menuitem', { name }).click();
  }
  await dialog.getByText('1. 普通のCaptcha').waitFor();
  expect(await dialog.getByText('アイコンCaptcha').count()).toBe(0);
  await press('試す');
  await expect.poll(posed).toHaveLength(1);
});
