/** The live and the account, on the streamer's earlier page. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { environmentFor } from '../../practice/preload.ts';
import { startPracticeTiktok } from '../../practice/tiktok.ts';
import { inPage, usePractice } from '../browser.ts';
import { hands, startStudio } from '../editor/studio.ts';
import { fetch } from '../fetch.ts';
import { closeLater } from '../server.ts';
import { openEarlier } from './open-page.ts';

const NAMES = { tiktokId: 'practice', minecraftUsername: 'steve' };

const program = usePractice(async () => {
  const tiktok = await startPracticeTiktok();
  closeLater(tiktok);
  const started = await startStudio({
    signing: tiktok.signing,
    env: environmentFor(tiktok.hosts),
    prepare: (data) => data.saveAccount('profile', NAMES),
  });
  return Object.assign(started, { tiktok });
});

const SET = '雑談のときの荒ぶるニワトリ';

async function openPage() {
  const hand = hands(await openEarlier(program, 'streamer'));
  await hand.press('ゲーム');
  await hand.openSet(SET);
  await expect.poll(hand.title).toBe(SET);
  return hand;
}

/** What it plays from now on, as the pitch of each tone. */
async function listen(page: Page): Promise<() => Promise<number[]>> {
  await inPage(
    page,
    `(() => {
      globalThis.tones = [];
      const { start } = OscillatorNode.prototype;
      OscillatorNode.prototype.start = function (at) {
        tones.push(this.frequency.value);
        start.call(this, at);
      };
    })()`,
  );
  return () => inPage(page, 'tones');
}

test('a live that ends by itself or with the program is heard once, and one that the streamer stops isn’t', async () => {
  const { tiktok } = program.practice;
  const { page, press, openSet, goBack, card, title } = await openPage();
  const tones = await listen(page);
  const header = page.getByRole('banner').first();

  await press('接続');
  await page.getByRole('button', { name: '停止' }).waitFor();
  // Another site that can't be connected doesn't end it.
  await page.request.post(`${program.practice.url}/api/live/connect`, { data: { platform: 'kick' } });
  await goBack();
  await expect.poll(title).not.toBe(SET);
  expect(await header.innerText()).toContain(`集計対象: ${SET}`);
  expect(await card(SET).innerText()).toContain('配信中');

  tiktok.endStream();
  await page.getByRole('alert').filter({ hasText: 'TikTok接続が切断されました' }).waitFor();
  expect(await tones()).toEqual([880, 660, 880, 660, 880, 660]);
  expect(await page.getByRole('button', { name: '接続' }).isDisabled()).toBe(true);
  expect(await header.innerText()).toContain('セット未選択');

  tiktok.startStream();
  await openSet(SET);
  await press('接続');
  await press('停止');
  await page.getByRole('button', { name: '接続', exact: true }).waitFor();
  expect([await page.getByRole('alert').count(), (await tones()).length]).toEqual([0, 6]);

  await press('接続');
  await page.getByRole('button', { name: '停止' }).waitFor();
  await program.practice.crashServer();
  await program.practice.startServer();
  await page.getByRole('alert').filter({ hasText: 'TikTok接続が切断されました' }).waitFor();
  expect(await tones()).toHaveLength(12);
});

const storedNames = async () => (await fetch(`${program.practice.url}/api/streamer/profile`)).json();

test('a corrected name never costs the other one, also when they couldn’t be read', async () => {
  const { page, press, openSet } = await openPage();
  const beside = page.locator('.set-panels-side');
  await beside.getByRole('button', { name: '@practice' }).waitFor();

  await page.route('**/api/streamer/profile', (route) =>
    route.request().method() === 'GET' ? route.fulfill({ status: 503, json: {} }) : route.continue(),
  );
  await page.reload();
  await press('ゲーム');
  await openSet(SET);
  await beside.getByRole('button', { name: '—' }).last().click();
  const field = beside.getByRole('textbox', { name: 'Minecraft ID' });
  await field.fill('Alex');
  await field.press('Enter');
  await beside.getByText('保存していません').waitFor();
  expect(await storedNames()).toMatchObject(NAMES);

  await page.unroute('**/api/streamer/profile');
  await field.press('Enter');
  await beside.getByRole('button', { name: 'Alex' }).waitFor();
  expect(await storedNames()).toMatchObject({ ...NAMES, minecraftUsername: 'Alex' });

  await press('アカウント');
  await page.getByRole('button', { name: '編集' }).click();
  await page.getByRole('textbox', { name: 'TikTok ID' }).fill(' @Mika');
  await press('保存');
  await beside.getByRole('button', { name: '@mika' }).waitFor();
  expect(await storedNames()).toMatchObject({ tiktokId: 'mika', minecraftUsername: 'Alex' });
});

test('whoever plays in the streamer’s place can be taken over: beside the set at once, in the account as a proposal', async () => {
  const { page, press, openSet } = await openPage();
  await page.route('**/api/player-state', (route) => route.fulfill({ json: { code: 'C', online: ['Bob', 'Cleo'] } }));
  await page.reload();
  await press('ゲーム');
  await openSet(SET);
  await press('Bob');
  await page.locator('.set-panels-side').getByTitle('クリックして編集').filter({ hasText: 'Bob' }).waitFor();

  await press('アカウント');
  const panel = page.getByRole('dialog', { name: 'アカウント' });
  await panel.getByRole('button', { name: 'Cleo' }).click();
  const field = panel.getByRole('textbox', { name: 'Minecraft ID' });
  expect(await field.inputValue()).toBe('Cleo');
  expect(await storedNames()).toMatchObject({ minecraftUsername: 'Bob' });

  await press('不具合を報告');
  expect(await panel.isVisible()).toBe(false);
  await page.getByRole('dialog').getByRole('textbox').fill('音が出ない');
  await press('送信');
  await page.getByRole('textbox', { name: 'レポートID' }).waitFor();
});
