import { expect, test } from 'vitest';
import { usePractice } from '../browser.ts';
import { hands, startStudio } from '../editor/studio.ts';
import { openEarlier } from './open-page.ts';

const program = usePractice(startStudio);

test('a new set opens at once, and is there after a reload', async () => {
  const page = await openEarlier(program, 'streamer');
  await page.getByRole('button', { name: 'ゲーム', exact: true }).click();
  await page.getByRole('button', { name: '空のセットを新規作成' }).click();
  await expect.poll(() => page.getByRole('heading', { level: 1 }).textContent()).toBe('新しいセット');
  await page.reload();
  await page.getByRole('button', { name: 'ゲーム', exact: true }).click();
  await page.getByRole('article').filter({ hasText: '新しいセット' }).waitFor();
});

test('while the program is away the page says so, and a name that is lost is not shown', async () => {
  const page = await openEarlier(program, 'streamer');
  const { press, openSet, title, news } = hands(page);
  await press('ゲーム');
  await openSet('新しいセット');
  await program.practice.crashServer();
  await expect.poll(news).toContain('プログラムにつながりません');
  await press('名前を変更');
  await page.keyboard.type('夏');
  await press('保存');
  expect(await title()).toBe('新しいセット');
  await program.practice.startServer();
  await expect.poll(news, { timeout: 20_000 }).not.toContain('プログラムにつながりません');
  expect(await title()).toBe('新しいセット');
});

test('whoever has signed out elsewhere is led to where one signs in', async () => {
  const page = await openEarlier(program, 'streamer');
  await fetch(`${program.practice.url}/logout`);
  await page.waitForURL(`${program.practice.url}/`);
});
