/** The looks of a set on the streamer's earlier page, from the hand to the preview and what is stored. */
import { expect, test } from 'vitest';
import type { OverlayProfile } from '../../src/rules/records.ts';
import { inPage, usePractice } from '../browser.ts';
import { hands, startStudio } from '../editor/studio.ts';
import { openEarlier } from './open-page.ts';

const program = usePractice(startStudio);

const WIDE = '1行あたりのアイテム数';
const LOOKS = '**/api/overlay/profiles?*';
/** Its look is one of the newer editor's. */
const PORTRAIT = '雑談と罰ゲーム';
const PLAIN = '雑談のときの荒ぶるニワトリ';

async function openPage() {
  const hand = hands(await openEarlier(program, 'streamer'));
  const { page, press } = hand;
  await press('ゲーム');
  const overlay = page.locator('.overlay').filter({ hasText: 'ギフト一覧' });
  const preview = overlay.locator('iframe').contentFrame().locator('body');
  const form = page.locator('.settings-form');
  const names = page.locator('.slot .list-row-name');
  let setId = '';
  return {
    ...hand,
    preview,
    form,
    names: () => names.allTextContents(),
    edited: () => page.locator('.slot [aria-current=true]').innerText(),
    choose: (name: string) => names.getByText(name, { exact: true }).click(),
    openForm: () => overlay.getByRole('button', { name: '設定' }).click(),
    /** Cells in a row, as the preview shows them. */
    shown: () => preview.evaluate('document.body.style.getPropertyValue("--items-per-row")'),
    layout: () => preview.evaluate('document.body.dataset.arrange'),
    /** Cells in a row of the first two looks, in the set that is open when it is asked first. */
    async stored() {
      setId ||= (await overlay.locator('iframe').getAttribute('src'))?.match(/setId=(\d+)/)?.[1] ?? '';
      const { profiles } = await inPage<{ profiles: OverlayProfile[] }>(
        page,
        'fetch("/api/overlay/profiles?setId=" + data).then((answer) => answer.json())',
        setId,
      );
      return profiles.slice(0, 2).map(({ settings }) => settings.itemsPerRow);
    },
    slide: (wide: number) => form.getByRole('slider', { name: WIDE }).fill(String(wide)),
  };
}

test('a slider is followed at once and stored, and Ctrl+Z takes back what was changed last, in whichever look', async () => {
  const hand = await openPage();
  const { page, press, shown, slide, stored } = hand;
  await press('空のセットを新規作成');
  await hand.openForm();
  await slide(11);
  await expect.poll(shown).toBe('11');
  await expect.poll(stored).toEqual([11, 9]);

  await hand.choose('枠2');
  await expect.poll(shown).toBe('9');
  await slide(12);
  await hand.choose('枠1');
  await expect.poll(shown).toBe('11');
  await expect.poll(stored).toEqual([11, 12]);
  await slide(15);
  await expect.poll(stored).toEqual([15, 12]);

  await page.keyboard.press('Control+z');
  await expect.poll(hand.news).toContain('元に戻しました（ギフト一覧・スマートバーの設定）');
  await expect.poll(shown).toBe('11');
  await expect.poll(stored).toEqual([11, 12]);
  await press('オーバーレイ');
  await page.keyboard.press('Control+z');
  await expect.poll(stored).toEqual([11, 9]);
  for (const wide of [12, 15]) {
    await page.keyboard.press('Control+y');
    await expect.poll(stored).toContain(wide);
  }

  // What was changed in a look that is gone doesn't hold up the others.
  await press('ゲーム');
  await hand.openSet('新しいセット');
  await hand.choose('枠2');
  await expect.poll(hand.edited).toBe('枠2');
  await hand.openForm();
  await slide(13);
  await expect.poll(stored).toEqual([15, 13]);
  await page.locator('.slot').filter({ hasText: '枠2' }).getByRole('button', { name: '削除' }).click();
  await press('削除する');
  await expect.poll(hand.names).toEqual(['枠1', '枠3', '枠4', '枠5']);
  await page.keyboard.press('Control+z');
  await expect.poll(stored).toEqual([11, 9]);
  await press('プロファイルを追加');
  await expect.poll(hand.edited).toBe('プロファイル5');
  await slide(14);

  await page.reload();
  await press('ゲーム');
  await hand.openSet('新しいセット');
  await expect.poll(hand.edited).toBe('プロファイル5');
  await expect.poll(shown).toBe('14');
});

test('an unread look is never saved, and an answer that comes late is for the set that it was asked for', async () => {
  const hand = await openPage();
  const { page, openSet } = hand;
  await page.route(LOOKS, (route) => route.fulfill({ status: 500, json: { error: 'x' } }));
  await openSet(PORTRAIT);
  await hand.openForm();
  await hand.form.getByText('プロファイルの読み込みに失敗しました').waitFor();
  expect(await hand.form.getByRole('slider').count()).toBe(0);
  await page.unroute(LOOKS);
  await hand.form.getByRole('button', { name: 'もう一度読み込む' }).click();

  // This form has no name for its layout. It becomes a list with a change, and comes back with it.
  await expect.poll(hand.layout).toBe('split-lr');
  await hand.slide(10);
  await expect.poll(hand.layout).toBe('list');
  // Nobody stores this one, so there is nothing of it to take back.
  const theme = hand.form.getByRole('combobox', { name: 'テーマ' });
  const chosen = () => theme.locator('option:checked').innerText();
  await theme.selectOption({ label: 'ネオン' });
  await expect.poll(chosen).toBe('クラシック');
  await page.route('**/api/overlay/profiles/*', (route) => route.abort(), { times: 1 });
  await page.keyboard.press('Control+z');
  await page.getByText('戻せませんでした').waitFor();
  await expect.poll(hand.layout).toBe('list');
  await page.keyboard.press('Control+z');
  await expect.poll(hand.layout).toBe('split-lr');
  await hand.goBack();

  let answerLate = () => {};
  const isLate = new Promise<void>((resolve) => {
    answerLate = resolve;
  });
  await page.route(
    LOOKS,
    async (route) => {
      await isLate;
      await route.continue();
    },
    { times: 1 },
  );
  await openSet(PORTRAIT);
  await hand.goBack();
  await openSet(PLAIN);
  await expect.poll(hand.names).toContain('枠1');
  const answered = page.waitForResponse(LOOKS);
  answerLate();
  await answered;
  expect(await hand.names()).toContain('枠1');
});

test('a preview without the winner leaves a roulette its time on stream', async () => {
  const hand = await openPage();
  const [heard, said]: [string[], string[]] = [[], []];
  hand.page.on('websocket', (line) => {
    line.on('framereceived', ({ payload }) => heard.push(String(payload)));
    line.on('framesent', ({ payload }) => said.push(String(payload)));
  });
  await hand.openSet(PORTRAIT);
  await expect.poll(hand.shown).toBeTruthy();
  await hand.preview.evaluate('OverlayCore.render({ actions: [] })');
  await hand.onCard('罰ゲームを回す', '実行');
  await expect.poll(() => heard.join()).toContain('roulette:spin');
  await hand.preview.evaluate('0');
  expect(said.join()).not.toContain('roulette:landed');
});
