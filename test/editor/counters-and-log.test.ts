/** What the streamer corrects in the middle of a live, and where they read what came of it. */
import { expect, test } from 'vitest';
import { usePractice } from '../browser.ts';
import { hands, startStudio } from './studio.ts';

const studio = usePractice(startStudio);
const FIRST = 'はじめてのマイクラ耐久（5勝で終われる）';

test('numbers are corrected and reset, and a correction that got lost is told', async () => {
  const { page, press, openSet, choose, news } = hands(await studio.open('/', { width: 1280, height: 900 }));
  await openSet(FIRST);
  const numbers = () => page.locator('.counter output').allTextContents();
  const question = page.getByRole('alertdialog');
  await expect.poll(numbers).toEqual(['0', '5']);
  // Quicker than any answer.
  await page.getByRole('button', { name: 'win を1増やす' }).evaluate(async (button) => {
    for (let press = 0; press < 5; press++) {
      button.click();
      await new Promise((resolve) => setTimeout(resolve));
    }
  });
  await press('ゴール を1増やす');
  await expect.poll(numbers).toEqual(['5', '6']);

  await press('ログ');
  const log = page.getByRole('log');
  await expect.poll(() => log.textContent()).toContain('goal を +1 補正しました');

  await press('個別リセット');
  await choose('win');
  await press('0に戻す');
  await expect.poll(news).toContain('Winを0に戻しました');
  await expect.poll(numbers).toEqual(['0', '6']);

  await studio.practice.crashServer();
  await press('win を1増やす');
  await expect.poll(() => question.textContent()).toContain('数値を変えられませんでした（通信エラー）');
  await press('OK');
  await expect.poll(news).toContain('つながりません');
  await studio.practice.startServer();
  await expect.poll(news, { timeout: 15_000 }).not.toContain('つながりません');
  await press('全部リセット');
  await press('全リセット');
  await expect.poll(news).toContain('全部0に戻しました');
  await expect.poll(numbers).toEqual(['0', '5']);
  // The new program counts its lines from 1 again.
  await expect.poll(() => log.textContent()).toMatch(/補正しました.*配信時間をリセット.*TikTokデータ.*win.*ゴール/s);
});
