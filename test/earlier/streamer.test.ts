import { expect, test } from 'vitest';
import { usePractice } from '../browser.ts';
import { startStudio } from '../editor/studio.ts';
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

test('whoever has signed out elsewhere is led to where one signs in', async () => {
  const page = await openEarlier(program, 'streamer');
  await fetch(`${program.practice.url}/logout`);
  await page.waitForURL(`${program.practice.url}/`);
});
