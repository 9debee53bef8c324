/** A set goes from one streamer to another as a text, in a real browser, with the server and the member site behind it. */
import { expect, test } from 'vitest';
import { usePractice } from '../browser.ts';
import { hands, startStudio } from './studio.ts';

const studio = usePractice(startStudio);
const DRAGON = '耐久！ドラゴンを倒すまで終われない';

test('a set goes out as a code and comes back from it; half a code says why it makes nothing', async () => {
  const editor = hands(await studio.open('/', { width: 1280, height: 900 }));
  const { page } = editor;
  const field = page.getByRole('textbox');
  await editor.onCard(DRAGON, '共有コードを書き出す');
  await expect.poll(() => page.getByRole('dialog').textContent()).toContain('（6アクション）');
  const code = await field.inputValue();
  await page.keyboard.press('Escape');

  await editor.press('コードを取り込む');
  await editor.press('取り込む');
  await expect.poll(() => page.getByRole('dialog').textContent()).toContain('共有コードを貼り付けてください');
  await field.fill(code.slice(0, 300));
  await editor.press('取り込む');
  await expect.poll(() => page.getByRole('dialog').textContent()).toContain('共有コードが壊れています');
  await field.fill(code);
  await editor.press('取り込む');
  await expect.poll(() => editor.card(DRAGON).count()).toBe(2);
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
});

test('a code that takes its time opens no window over what the streamer does by then', async () => {
  const { site } = studio.practice;
  const editor = hands(await studio.open('/', { width: 1280, height: 900 }));
  const { id } = site.data.rows('sets').find((set) => set.name === DRAGON) ?? {};
  const path = `/api/web/sets/${id}/export-code`;
  site.answer(path, { lateMs: 1000 });
  const answered = editor.page.waitForResponse((response) => response.url().endsWith('export-code'));
  await editor.card(DRAGON).last().getByRole('button', { name: '共有コードを書き出す' }).click();
  await editor.openSet('初見さん歓迎セット');
  await expect.poll(editor.title).toBe('初見さん歓迎セット');
  await (await answered).finished();
  await editor.page.waitForTimeout(100);
  expect(await editor.page.getByRole('dialog').count()).toBe(0);

  site.answer(path, 'cut');
  await editor.goBack();
  await editor.card(DRAGON).last().getByRole('button', { name: '共有コードを書き出す' }).click();
  await expect.poll(editor.news).toContain('共有コードを書き出せませんでした');
  site.answer(path, null);
});
