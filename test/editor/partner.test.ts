/** A creator's own place at the member site: from "never agreed" to a work on sale. */
import { expect, test } from 'vitest';
import { startPracticeSite } from '../../practice/site.ts';
import { usePractice } from '../browser.ts';
import { AT_GAMES, hands } from './studio.ts';

const site = usePractice(async () => {
  const practice = await startPracticeSite({ token: 'test-token' });
  practice.data.features = { ...practice.data.features, partner: true };
  return Object.assign(practice, { kept: AT_GAMES });
});

test('a partner agrees, says who it is, hands in a work and sees how far it is', async () => {
  const page = await site.open('/auth/google/web', { width: 1280, height: 900 });
  const { press, chooseFile } = hands(page);
  const card = page.locator('.partner-store');
  const field = (name: string) => page.getByLabel(name, { exact: true }).last();
  await page.goto(`${site.practice.url}/?home=partner&a=b`);
  await expect.poll(() => card.locator('dl').textContent()).toBe('はじめにクリエイター規約に同意');
  expect(page.url()).toMatch(/\/\?a=b$/);

  await press('作品を出す →');
  await page.getByRole('checkbox').click();
  await press('同意してアップロードへ');
  await press('プロフィールを作る');
  // There is one form, and it is in the partner's place.
  await page.getByRole('heading', { name: 'パートナー' }).waitFor();
  await field('作る人の名前（屋号・会社名でも）').fill('🎆花火職人');
  await field('TikTok').fill('https://tiktok.example/@hanabi');
  await press('保存して作品を出す');

  await field('名前（40字まで）').fill('夜空');
  const photo = await page.screenshot({ clip: { x: 0, y: 0, width: 1280, height: 720 } });
  await chooseFile(() => press('写真を足す'), { name: 'a.png', mimeType: 'image/png', buffer: photo });
  await page.getByText('一覧の絵').waitFor();
  const zip = { name: 'hanabi.zip', mimeType: 'application/zip', buffer: Buffer.alloc(1000) };
  await chooseFile(() => page.getByRole('button', { name: '作品の zip' }).click(), zip);
  for (const tick of await page.getByRole('checkbox', { checked: false }).all()) await tick.click();
  await press('アップロード');
  await page.getByText(/^受け付けました。/).waitFor();

  await press('ホーム');
  await expect.poll(() => card.locator('dl').textContent()).toBe('出した作品1件審査待ち 1受け取り口座未登録');
  expect(await page.locator('.partner-profile').innerText()).toMatch(/^🎆\s+🎆花火職人\s+♪\s*TikTok$/);
  await press('変える');
  await field('ひとこと').fill('夏だけ');
  await press('やめる');
  await press('変える');
  expect(await field('ひとこと').inputValue()).toBe('');
  await field('ひとこと').fill('夏と冬');
  await press('保存');
  await page.locator('.partner-profile').getByText('夏と冬').waitFor();
  // The review takes a while.
  const lookAgain = async () => {
    await press('パートナー');
    return card.locator('dl').textContent();
  };
  await expect.poll(lookAgain, { interval: 500 }).toBe('出した作品1件受け取り口座未登録');

  // Whoever sells reads nothing of a beginning when nobody knows.
  site.practice.answer('/api/web/store/mine', { status: 503 });
  await press('パートナー');
  await card.getByText('読み込めませんでした。開き直してください').waitFor();
  expect(await page.locator('.partner').innerText()).not.toMatch(/クリエイター規約|プロフィール|作品を出す/);
  site.practice.answer('/api/web/store/mine', null);
  await press('パートナー');
  await card.getByText('1件').waitFor();
});
