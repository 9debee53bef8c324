/** The member site's editor for somebody who has no account: what it says of one, and whom a guest can write to. */
import { expect, test } from 'vitest';
import { startPracticeSite } from '../../practice/site.ts';
import { usePractice } from '../browser.ts';
import { AT_GAMES, hands } from './studio.ts';

const site = usePractice(async () => {
  const practice = await startPracticeSite({ token: 'test-token' });
  practice.data.saveAccount('profile', { tiktokId: 'practice', kickChannel: 'practice' });
  return Object.assign(practice, { kept: AT_GAMES });
});
/** All of the header is in sight. */
const WIDE = { width: 1600, height: 900 };
const asked = (path: string) => site.practice.requests.filter((one) => one.path === path);

test('a guest finds in the account panel how to get one, and after signing in the right names', async () => {
  const page = await site.open('/', WIDE);
  const { press } = hands(page);
  const panel = page.locator('.account-panel');
  const openPanel = () => page.getByRole('button', { name: '設定', exact: true }).first().click();
  await openPanel();
  expect(await panel.locator('.guest-site').allInnerTexts()).toEqual(Array(4).fill(expect.stringMatching(/^未設定/)));
  expect(await panel.innerText()).not.toMatch(/practice|アカウントを消す|ログアウト/);

  await panel.getByRole('button', { name: 'ログインして設定' }).nth(2).click();
  await page.getByRole('dialog', { name: 'ログインして Kick につなぐ' }).waitFor();
  // Only a press says no.
  await page.keyboard.press('Escape');
  await press('あとで（このまま試す）');
  // Nobody keeps anything for a guest.
  expect(asked('/api/web/storage').concat(asked('/api/web/tembrook/consent'))).toEqual([]);
  await panel.getByRole('link', { name: 'Googleでログイン' }).click();

  await page.getByRole('button', { name: '読み上げの設定' }).waitFor();
  await openPanel();
  await panel.getByText('@practice').waitFor();
  // The site has no game server that would know.
  expect(await panel.getByText('自動で照合').count()).toBe(0);
  const way = panel.getByRole('link', { name: 'アカウントを消す' });
  expect(await way.getAttribute('href')).toBe(`${site.practice.url}/account/delete`);
  expect(await panel.locator('.guest-site').count()).toBe(0);
});

test('what a guest makes is added to what the streamer has, and takes nothing from it, also while the site is slow', async () => {
  const { data, answer } = site.practice;
  const looks = JSON.stringify(data.account('account_ranking'));
  const page = await site.open('/', WIDE);
  const { press, choose, title } = hands(page);
  await press('オーバーレイ');
  await page.getByText('マイ画面', { exact: true }).click();
  await press('＋ 部品を追加 ▾');
  await choose('ギフト一覧');
  await page.getByText('枠1（部品1個）').waitFor();
  await page.getByText('ランキング', { exact: true }).click();
  for (const method of ['GET', 'PUT']) answer(`${method} /api/web/account-rankings`, { lateMs: 800 });
  await page.getByLabel('タイトル（空で非表示）').first().fill('だれかの順位');
  await press('配信に接続');
  await page.getByRole('link', { name: 'Googleでログインしてつなぐ' }).click();

  await page.getByRole('button', { name: '読み上げの設定' }).waitFor();
  for (const method of ['GET', 'PUT']) answer(`${method} /api/web/account-rankings`, null);
  expect(JSON.stringify(data.account('account_ranking'))).toBe(looks);
  const screens = data.rows('my_screen').map(({ items }) => (items as unknown[]).length);
  expect(screens).toEqual([3, 3, 1]);

  // Whoever comes next isn't told of the set that was open.
  await press('ゲーム');
  await hands(page).openSet('はじめてのマイクラ耐久（5勝で終われる）');
  await expect.poll(title).toBe('はじめてのマイクラ耐久（5勝で終われる）');
  await page.getByRole('button', { name: '設定', exact: true }).first().click();
  await page.getByRole('button', { name: 'ログアウト' }).click();
  await expect.poll(title).toBe('アクションセット');
  expect(await hands(page).news()).toBe('');
  await expect.poll(() => page.evaluate(() => localStorage.getItem('qvr-openset'))).toBe(null);
});

test("in the phone's app a guest sees all ways in first, and signs in with the phone's own window", async () => {
  const page = await site.open('/', {
    phone: true,
    before: (opened) =>
      opened.addInitScript("Object.defineProperty(navigator, 'userAgent', { value: 'PlumivoApp/1' })"),
  });
  await page.getByRole('button', { name: '設定', exact: true }).first().click();
  await page.locator('.account-panel').getByRole('link', { name: 'Googleでログイン' }).click();
  // The site's own scripts may ask as well.
  await page.evaluate("__qvrGuestLogin('vote'); __qvrGuestLogin('login')");
  const prompt = page.getByRole('dialog', { name: 'ログインする' });
  expect(await prompt.evaluate((shown) => shown.matches(':modal'))).toBe(true);
  const apple = prompt.getByRole('link', { name: 'Appleでログイン' });
  site.practice.answer('/auth/mobile/apple/nonce', { status: 503 });
  await apple.click();
  await page.getByText('ログインできませんでした。時間をおいてもう一度お試しください。').waitFor();
  await hands(page).press('OK');
  site.practice.answer('/auth/mobile/apple/nonce', null);
  await apple.click();
  await page.getByRole('button', { name: '読み上げの設定' }).waitFor();
});

test('what a guest writes gets to the operators, who are told what it is', async () => {
  const page = await site.open('/', WIDE);
  const { press, choose, news } = hands(page);
  await press('お問い合わせ');
  await choose('運営とのチャット');
  await page.getByText('返事はログインすると届きます').waitFor();
  await page.getByText('なんでも下から運営に送れます').waitFor();
  expect(await page.getByText('返事もここに届きます').count()).toBe(0);
  await page.getByRole('textbox', { name: '運営に送る' }).fill('使い方を教えてください');
  await press('送る');
  await expect.poll(news).toContain('送りました。ありがとうございます。');
  await press('閉じる');

  await press('お問い合わせ');
  await choose('不具合を報告');
  await page.getByRole('textbox').last().fill('音が出ない');
  await page.getByRole('checkbox', { name: 'ログを送信' }).click();
  await press('送信');
  await expect.poll(news).toContain('送りました。');
  expect(asked('/api/web/feedback').map(({ body }) => body)).toEqual([
    { body: '【お問い合わせ】使い方を教えてください', source: 'web' },
    { body: '【不具合の報告】音が出ない', source: 'web' },
  ]);
});
