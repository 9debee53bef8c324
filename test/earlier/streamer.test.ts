/** The road of a streamer who opens the earlier page for the first time, beside a live and a game. */
import { expect, test } from 'vitest';
import { startPracticeTiktok } from '../../practice/tiktok.ts';
import { give } from '../../practice/tiktok-messages.ts';
import { inPage, usePractice } from '../browser.ts';
import { hands } from '../editor/studio.ts';
import { closeLater } from '../server.ts';
import { startStreamer } from '../streamer.ts';
import { openEarlier } from './open-page.ts';

const program = usePractice(async () => {
  const tiktok = await startPracticeTiktok();
  closeLater(tiktok);
  const streamer = await startStreamer(tiktok);
  return { ...streamer, url: streamer.url, tiktok };
});

const RULE = 'バラのお礼';
const FAN = { id: '71', handle: 'hana', nickname: 'はな' };

test('a new set gets a rule that a press and a gift set off, and all that was made is there after a reload', async () => {
  const { game, tiktok } = program.practice;
  const { page, press, card, onCard, ...hand } = hands(await openEarlier(program, 'streamer'));
  await press('ゲーム');
  await press('空のセットを新規作成');
  await expect.poll(hand.title).toBe('新しいセット');

  await page.getByRole('button', { name: 'アクションを追加' }).first().click();
  await page.getByRole('textbox', { name: 'アクション名' }).fill(RULE);
  await press('選択');
  await hand.pickGift('Rose');
  await press('コマンド');
  await page.keyboard.type('say thanks');
  await press('保存');
  const runs = () => game.commands.filter((command) => command.includes('say thanks')).length;
  await onCard(RULE, '実行');
  await expect.poll(runs).toBe(1);

  await press('接続');
  await page.getByText('接続できませんでした').waitFor();
  await page.locator('.ids-panel').getByRole('button', { name: '未設定' }).first().click();
  await page.keyboard.type('practice');
  await page.keyboard.press('Enter');
  await page.locator('.ids-panel').getByText('@practice').waitFor();
  await press('接続');
  await page.getByRole('button', { name: '停止', exact: true }).waitFor();
  const rose = tiktok.gifts.find(({ name }) => name === 'Rose');
  if (!rose) throw new Error('nobody can send a Rose');
  // Each run prints several lines. Were the log drawn for each of them, the page would stand still in a rush of gifts.
  await inPage(
    page,
    `new MutationObserver(() => (globalThis.drawings = (globalThis.drawings ?? 0) + 1))
      .observe(document.querySelector('[role=log]'), { childList: true })`,
  );
  tiktok.send(give({ from: FAN, gift: rose, streak: '1', count: 200 }));
  await expect.poll(runs).toBe(201);
  await expect.poll(() => page.getByRole('log').getByText('say thanks').count()).toBe(201);
  expect(await inPage(page, 'drawings')).toBeLessThan(30);

  await onCard(RULE, '未分類');
  await hand.choose('お助け');
  await onCard(RULE, '追加');
  await press('人気の音');
  await page.locator('.sound', { hasText: 'ファンファーレ' }).getByRole('button', { name: '選択' }).click();
  await card(RULE).getByText('ファンファーレ').waitFor();

  const overlay = page.locator('.overlay', { hasText: 'ギフト一覧' });
  const shown = () =>
    overlay
      .locator('iframe')
      .contentFrame()
      .locator('body')
      .evaluate('document.body.style.getPropertyValue("--items-per-row")');
  const slider = page.getByRole('slider', { name: '1行あたりのアイテム数' });
  await overlay.getByRole('button', { name: '設定' }).click();
  await slider.fill('12');
  await expect.poll(shown).toBe('12');
  await page.getByText('反映', { exact: true }).waitFor();
  await slider.fill('15');
  await expect.poll(shown).toBe('15');
  await page.getByText('反映', { exact: true }).waitFor();
  // The page is left in the middle of the save.
  await page.route('**/api/overlay/profiles?*', () => {}, { times: 1 });
  await page.keyboard.press('Control+z');
  await expect.poll(shown).toBe('12');

  await page.reload();
  await press('ゲーム');
  await hand.openSet('新しいセット');
  await expect.poll(() => card(RULE).innerText()).toMatch(/Rose.*お助け.*ファンファーレ/s);
  await expect.poll(shown).toBe('12');
});
