/** The live and the account, on the streamer's earlier page. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { environmentFor } from '../../practice/preload.ts';
import { startPracticeTiktok } from '../../practice/tiktok.ts';
import { inPage, usePractice } from '../browser.ts';
import { hands, startStudio } from '../editor/studio.ts';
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

test('a live that ends by itself is heard once, and one that the streamer stops isn’t', async () => {
  const { tiktok } = program.practice;
  const { page, press, openSet, goBack, card, title } = await openPage();
  const tones = await listen(page);
  const header = page.getByRole('banner').first();

  await press('接続');
  await page.getByRole('button', { name: '停止' }).waitFor();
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
});
