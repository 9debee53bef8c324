/** The same editor in any browser, at the member site: what is made there runs on the streamer's computer. */
import { expect, test, vi } from 'vitest';
import { give } from '../../practice/tiktok-messages.ts';
import { usePractice } from '../browser.ts';
import { startAtSite } from './at-site.ts';
import { hands } from './studio.ts';

const site = usePractice(startAtSite);

test('a rule that is saved in a browser at the site runs for the next gift of a live that goes on', async () => {
  const { streamer, tiktok } = site.practice;
  await streamer.ask('live/connect', { channelId: '@practice', platform: 'tiktok' });
  await streamer.isLive('connected');

  const unanswered: string[] = [];
  const page = await site.open('/auth/google/web', {
    width: 1280,
    height: 800,
    before: async (opened) =>
      opened.on('response', (answer) => {
        if (answer.status() >= 400) unanswered.push(`${answer.status()} ${answer.url()}`);
      }),
  });
  const editor = hands(page);
  await editor.openSet('はじめてのマイクラ耐久（5勝で終われる）');
  await page.getByTitle('アクションを追加').first().click();
  const dialog = page.getByRole('dialog', { name: /アクション/ });
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click();
  await dialog.getByRole('textbox', { name: 'アクション名' }).fill('折り鶴');
  await press('選択');
  await editor.pickGift('Paper Crane');
  await press('追加');
  await dialog.getByRole('button', { name: 'Minecraft' }).click();
  await page.keyboard.type('give {player} paper 3');
  await press('保存');
  await editor.card('折り鶴').waitFor();

  // Nothing but the site's word brings it there.
  await vi.waitFor(() => expect(streamer.shown?.actions.map(({ name }) => name)).toContain('折り鶴'), 10_000);
  const gift = tiktok.gifts.find(({ name }) => name === 'Paper Crane') ?? expect.fail();
  tiktok.send(give({ from: { id: '71', handle: 'mika', nickname: 'ミカ' }, gift }));
  await vi.waitFor(() => expect(streamer.game.commands.join('\n')).toContain('give local-user paper 3'), 10_000);
  // The page asks for nothing that only the program has.
  expect(unanswered).toEqual([]);
});

test('a guest is asked to sign in for what needs an account, and finds there what was made before', async () => {
  const page = await site.open('/', { width: 1280, height: 800 });
  const { press, title } = hands(page);
  await press('空のセットを新規作成');
  await expect.poll(title).toBe('新しいセット');

  const prompt = page.getByRole('dialog', { name: 'ログインして TikTok につなぐ' });
  await press('配信に接続');
  await press('あとで（このまま試す）');
  await prompt.waitFor({ state: 'detached' });
  await press('配信に接続');
  await prompt.getByRole('link', { name: 'Googleでログインしてつなぐ' }).click();
  await expect.poll(title).toBe('新しいセット');
  // Those of the set stand below.
  await page.getByRole('button', { name: '設定', exact: true }).first().click();
  await page.getByRole('button', { name: 'ログアウト' }).waitFor();
  // Nobody went live for a guest.
  expect(site.practice.streamer.site.requests.filter(({ path }) => path.startsWith('/api/live/connect'))).toEqual([]);
});
