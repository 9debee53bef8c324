/** The smart bar, its numbers and the background of a look on the streamer's earlier page. */
import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { OverlaySettings } from '../../src/rules/overlay/overlay-settings.ts';
import { usePractice } from '../browser.ts';
import { hands, startStudio } from '../editor/studio.ts';
import { fetch } from '../fetch.ts';
import { testFolder } from '../server.ts';
import { openEarlier } from './open-page.ts';

const program = usePractice(startStudio);
const SET = '雑談のときの荒ぶるニワトリ';

async function openForm(title: string) {
  const hand = hands(await openEarlier(program, 'streamer'));
  const { page, press, openSet } = hand;
  await press('ゲーム');
  await openSet(SET);
  const overlay = page.locator('.overlay').filter({ hasText: title });
  await overlay.getByRole('button', { name: '設定' }).click();
  return { ...hand, form: page.locator('.settings-form'), preview: overlay.locator('iframe').contentFrame() };
}

/** What viewers see. */
async function stored(): Promise<OverlaySettings> {
  const answer = await fetch(`${program.practice.url}/api/overlay/data`);
  return ((await answer.json()) as { settings: OverlaySettings }).settings;
}

test('numbers of the smart bar are taken out and moved, corrected and reset', async () => {
  const { page, press, news, choose, form, preview } = await openForm('スマートバー');
  const shown = () => preview.locator('.stat').evaluateAll((all) => all.map(({ id }) => id.slice(5)));
  const row = (name: string) => form.locator('.drag-row').filter({ hasText: name });
  const remove = (name: string) => row(name).getByRole('button', { name: '削除' }).click();
  const items = async () => (await stored()).smartbarItems;
  await expect.poll(shown).toEqual(['uptime', 'follows', 'coins', 'likes', 'size', 'win']);
  await remove('サイズ');
  await row('コイン').getByRole('button', { name: 'ドラッグ' }).dragTo(row('配信時間'));
  const arranged = ['coins', 'uptime', 'follows', 'likes', 'win'];
  await expect.poll(shown).toEqual(arranged);
  await expect.poll(items).toEqual(arranged);

  await page.route('**/api/overlay/profiles/*', (route) => route.abort(), { times: 1 });
  await remove('Win');
  await expect.poll(news).toContain('保存できませんでした');
  await expect.poll(shown).toEqual(arranged);

  const numbers = () => page.locator('.counter output').allTextContents();
  const wins = () => preview.locator('#v-win').textContent();
  await press('win を1増やす');
  await press('ゴール を1増やす');
  await expect.poll(numbers).toEqual(['1', '6']);
  await expect.poll(wins).toBe('1 / 6');
  await press('個別リセット');
  await choose('win');
  await press('0に戻す');
  await expect.poll(wins).toBe('0 / 6');

  await remove('Win');
  await expect.poll(numbers).toEqual([]);
  await page.keyboard.press('Control+z');
  await expect.poll(numbers).toEqual(['0', '6']);
  await expect.poll(items).toEqual(arranged);
});

test('a look keeps its background until another one is whole, and Ctrl+Z never brings back one that is gone', async () => {
  const { page, chooseFile, form, preview } = await openForm('ギフト一覧');
  const says = (reason: string) => form.getByRole('alert').filter({ hasText: reason }).waitFor();
  const picture = (name: string, mimeType = 'image/png') => ({ name, mimeType, buffer: Buffer.from('picture') });
  const upload = (file: Parameters<typeof chooseFile>[1]) =>
    chooseFile(() => form.getByRole('button', { name: 'ファイルを選択' }).click(), file);
  const address = async () => (await stored()).bgUrl;
  const isThere = async () => (await fetch(program.practice.url + (await address()))).ok;
  const opacity = form.getByRole('slider', { name: '背景の不透明度' });
  await form.getByText('詳細設定').click();
  await upload(picture('夜空.png'));
  await expect.poll(address).toMatch(/^\/overlay-bg\/.*png$/);
  await preview.locator('#bg img').waitFor();
  const first = await address();

  await upload(picture('夜空.gif', 'image/gif'));
  await says('対応していない形式です');
  const large = join(testFolder(), '夜空.png');
  writeFileSync(large, '');
  truncateSync(large, 10 * 1024 * 1024 + 1);
  await upload(large);
  await says('画像は最大10MBです');
  await page.route('**/api/overlay/background?*', (route) => route.abort(), { times: 1 });
  await upload(picture('夜空.png'));
  await says('アップロードに失敗しました');
  expect(await address()).toBe(first);
  expect(await isThere()).toBe(true);

  await opacity.fill('50');
  await expect.poll(async () => (await stored()).bgOpacity).toBe(50);
  await upload(picture('朝.mp4', 'video/mp4'));
  await expect.poll(address).toMatch(/mp4$/);
  await page.keyboard.press('Control+z');
  await expect.poll(async () => (await stored()).bgOpacity).toBe(100);
  expect(await stored()).toMatchObject({ bgType: 'video', bgEnabled: true });
  expect(await isThere()).toBe(true);
  await form.getByRole('button', { name: '背景を削除' }).click();
  await expect.poll(stored).toMatchObject({ bgUrl: null, bgEnabled: false });
});
