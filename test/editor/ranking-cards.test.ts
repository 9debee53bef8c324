/** The rankings' cards, from the streamer's hand to the preview and the stream. */
import { expect, test } from 'vitest';
import { asRecord } from '../../src/rules/values.ts';
import { usePractice } from '../browser.ts';
import { fetch } from '../fetch.ts';
import { hands, readByHand, startStudio } from './studio.ts';

const studio = usePractice(startStudio);

async function openCard(title: string) {
  const editor = hands(await studio.open('/', { width: 1280, height: 900 }));
  await editor.press('オーバーレイ');
  const card = editor.card(title);
  // Its preview begins there.
  await card.scrollIntoViewIfNeeded();
  const press = (name: string) => card.getByRole('button', { name, exact: true }).click();
  return { ...editor, card, press, preview: card.locator('iframe').contentFrame().locator('body') };
}

test('what is changed shows in the preview and on stream, one step back for each, and no page loads again', async () => {
  const stream = (await studio.open('/overlay?view=ranking&metric=like')).locator('body');
  const { page, card, press, preview } = await openCard('いいねランキング');
  const shown = () =>
    Promise.all(
      [preview, stream].map((body) =>
        body.evaluate('[document.getElementById("title").innerText, document.querySelectorAll(".row").length]'),
      ),
    );
  const both = (title: string, rows: number) => [
    [title, rows],
    [title, rows],
  ];
  // A page may take long to open, but not to show what has changed.
  for (const body of [preview, stream]) await body.locator('.row').first().waitFor();
  await expect.poll(shown).toEqual(both('🏆 いいね職人', 3));
  for (const body of [preview, stream]) await body.evaluate('window.isTheSame = true');

  const title = card.getByRole('textbox', { name: 'タイトル' });
  await title.fill('');
  await expect.poll(shown).toEqual(both('', 3));
  await title.fill('連打王');
  await title.blur();
  await expect.poll(shown).toEqual(both('🏆 連打王', 3));
  await card.getByRole('slider', { name: '表示人数' }).press('ArrowRight');
  await expect.poll(shown).toEqual(both('🏆 連打王', 4));

  await press('設定を初期化');
  await expect.poll(shown).toEqual(both('', 6));
  await page.keyboard.press('Control+z');
  await expect.poll(shown).toEqual(both('🏆 連打王', 4));
  await page.keyboard.press('Control+z');
  await expect.poll(shown).toEqual(both('🏆 連打王', 3));
  for (const body of [preview, stream]) expect(await body.evaluate('window.isTheSame')).toBe(true);
});

test('what another device has changed stays, whatever is changed and taken back here', async () => {
  const { data } = studio.practice.site;
  const stored = () => asRecord(data.account('account_ranking').gift);
  const changeElsewhere = (fields: object) =>
    data.saveAccount('account_ranking', { ...data.account('account_ranking'), gift: { ...stored(), ...fields } });
  const { page, card, press } = await openCard('ギフトランキング');
  const people = card.getByRole('slider', { name: '表示人数' });
  await people.waitFor();
  const before = Number(stored().rankCount);
  changeElsewhere({ rankTheme: 'neon' });
  await people.press('ArrowRight');
  await expect.poll(stored).toMatchObject({ rankCount: before + 1, rankTheme: 'neon' });

  await press('設定を初期化');
  await expect.poll(stored).toMatchObject({ rankTitle: '', rankTheme: 'standard' });
  await people.press('ArrowRight');
  await expect.poll(stored).toMatchObject({ rankCount: 7 });
  await press('設定を初期化');
  await expect.poll(stored).toMatchObject({ rankCount: 6 });
  changeElsewhere({ rankTitle: 'よそで変えた' });
  await page.keyboard.press('Control+z');
  await expect.poll(stored).toMatchObject({ rankCount: 7, rankTitle: 'よそで変えた' });
});

test('a test viewer shows at once, and goes with the totals', async () => {
  const { press, preview, page, news } = await openCard('コメントランキング');
  const viewers = async () => {
    const answer = await fetch(`${studio.practice.url}/api/overlay/ranking?metric=comment`);
    return ((await answer.json()) as { viewerStats: { nickname: string }[] }).viewerStats;
  };
  await preview.getByText('おしゃべり隊長').waitFor();
  await press('テスト送信');
  await expect.poll(viewers).toHaveLength(1);
  const [viewer] = await viewers();
  await preview.getByText(viewer?.nickname ?? '').waitFor();

  await press('集計をリセット');
  await page.getByRole('button', { name: 'リセットする' }).click();
  await expect.poll(news).toContain('リセットしました');
  expect(await viewers()).toEqual([]);
});

test('looks that could not be read are never shown as others, and can be read again', async () => {
  const { site } = studio.practice;
  for (const path of ['account-rankings', 'overlay-settings']) site.answer(`/api/web/${path}`, { status: 503 });
  const { page, press, openSet, news, card } = hands(await studio.open('/', { before: readByHand }));
  const again = page.getByRole('alert').getByRole('button', { name: 'もう一度読み込む' });
  await press('オーバーレイ');
  await expect.poll(news).toContain('ランキングの設定を読み込めませんでした');
  expect(await card('ギフトランキング').count()).toBe(0);
  site.answer('/api/web/account-rankings', null);
  await again.click();
  await card('ギフトランキング').getByRole('slider', { name: '表示人数' }).waitFor();

  await press('ゲーム');
  const isRefused = () => page.waitForResponse('**/api/web/overlay-settings?*');
  await Promise.all([isRefused(), openSet('雑談と罰ゲーム')]);
  // The form asks once more when it opens.
  await Promise.all([isRefused(), page.locator('.overlay').first().getByRole('button', { name: '設定' }).click()]);
  await again.waitFor();
  expect(await page.locator('.settings-form').getByRole('slider').count()).toBe(0);
  site.answer('/api/web/overlay-settings', null);
  await again.click();
  await page.getByLabel('レイアウト').waitFor();
});
