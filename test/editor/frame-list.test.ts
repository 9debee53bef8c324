/** On the phone, beside the picture of the game: what stands in front of what, and the sheet that adds overlays. */
import { expect, test } from 'vitest';
import { earlierEvenings } from '../../practice/site/data/earlier-evenings.ts';
import { saveSettings, settingsOf } from '../../practice/site/games/browser-games/stored.ts';
import { startPracticeSite } from '../../practice/site.ts';
import { NEW_OVERLAYS } from '../../src/rules/overlay/catalogue/kinds.ts';
import { inPage, usePractice } from '../browser.ts';
import { fingerOn } from './phone.ts';

const SET = '雑談のときの荒ぶるニワトリ';
const GAME = 'quillhop';

const phone = usePractice(async () => {
  const site = await startPracticeSite({ token: 'test-token' });
  earlierEvenings(site.data);
  return site;
});

const setId = () => phone.practice.data.rows('sets').find(({ name }) => name === SET)?.id;

interface Item {
  id: string;
  /** Without one there is no live page. */
  qs?: string;
  hide?: boolean;
  box?: object;
}
const box = { x: 40, y: 300, w: 200, h: 100 };
const GAME_ITEM = { id: 'game', box: { x: 0, y: 0, w: 540, h: 960 } };

/** With these overlays around the game, the front first. */
async function openFrame(overlays: readonly Item[], globals = {}) {
  const { data } = phone.practice;
  const frItems = [GAME_ITEM, ...overlays.map((item) => ({ qs: `?view=${item.id}`, box, ...item })).reverse()];
  saveSettings(data, GAME, setId(), false, { frItems });
  const page = await phone.open('/auth/google/web?returnTo=/m', {
    phone: true,
    before: (opened) => opened.addInitScript(`Object.assign(window, ${JSON.stringify(globals)})`),
  });
  await page.getByText(SET).tap();
  await page.getByRole('button', { name: 'オーバーレイ' }).tap();
  const rows = page.locator('.pile-row');
  await rows.first().waitFor();
  return {
    page,
    finger: await fingerOn(page),
    sheet: page.getByRole('dialog'),
    names: async () => (await rows.allInnerTexts()).map((text) => text.replaceAll('\n', ' ')),
    row: (name: string) => rows.filter({ hasText: name }),
    tap: (name: string) => page.getByRole('button', { name, exact: true }).last().tap(),
    stored: () => settingsOf(data, GAME, setId(), false).frItems as Item[],
  };
}

test('overlays are added, put in order, hidden and sized with a finger, and none of them loads again', async () => {
  const { page, finger, sheet, names, row, tap, stored } = await openFrame([{ id: 'jar' }, { id: 'goal-like' }]);
  await tap('乗せる');
  await sheet.getByRole('button', { name: 'スマートバー' }).tap();
  await tap('来たときだけ');
  expect(await sheet.getByRole('button', { name: '乗せる' }).isDisabled()).toBe(true);
  await tap('ほかのギフト');
  await tap('乗せる');
  await sheet.waitFor({ state: 'detached' });
  const [JAR, GOAL, BAR] = ['ギフトボトル ずっと', 'いいねの目標 ずっと', 'スマートバー ほかのギフト'];
  expect(await names()).toEqual([JAR, GOAL, BAR, 'ゲーム']);
  await expect.poll(stored).toHaveLength(4);
  expect(stored()[1]).toEqual({
    id: 'smart-bar',
    qs: '?view=smart-bar',
    box: { x: 80, y: 660, w: 255, h: 160 },
    when: { on: 'gift', gift: '' },
  });

  await inPage(
    page,
    "document.querySelectorAll('.stage iframe').forEach((one) => { one.contentWindow.isKept = true })",
  );
  const dots = row('ギフトボトル').getByRole('button', { name: 'ドラッグで並べ替え' });
  await finger.drag(dots, [0, 3]);
  expect(await names()).toEqual([JAR, GOAL, BAR, 'ゲーム']);
  await finger.drag(dots, [0, 114]);
  await expect.poll(names).toEqual([GOAL, BAR, JAR, 'ゲーム']);
  await expect.poll(() => stored().map(({ id }) => id)).toEqual(['game', 'jar', 'smart-bar', 'goal-like']);
  await row('スマートバー').getByRole('button', { name: '隠す' }).tap();
  await expect.poll(() => stored()[2]?.hide).toBe(true);
  await row('スマートバー').getByRole('button', { name: '出す' }).tap();
  await expect.poll(() => stored()[2]).not.toHaveProperty('hide');

  await row('ギフトボトル').getByText('ギフト').tap();
  const size = page.getByLabel('大きさ');
  // Each time from what it was, however often it is moved.
  for (const percent of ['40', '220', '200']) await size.fill(percent);
  const sized = { x: -60, y: 250, w: 400, h: 200 };
  await expect.poll(() => stored()[1]?.box).toEqual(sized);
  await tap('戻す');
  await expect.poll(() => stored()[1]?.box).toEqual(box);
  expect(await size.inputValue()).toBe('100');
  expect(
    await inPage(page, "[...document.querySelectorAll('.stage iframe')].map((one) => one.contentWindow.isKept)"),
  ).toEqual([true, true, true]);

  await tap('削除');
  await expect.poll(names).toEqual([GOAL, BAR, 'ゲーム']);
  await size.waitFor({ state: 'detached' });
});

test('an eleventh overlay is refused, hidden ones included', async () => {
  const ten = NEW_OVERLAYS.slice(0, 10).map(({ id }, at) => ({ id, qs: '', hide: at < 5 }));
  const { page, sheet, tap, stored } = await openFrame(ten);
  await tap('乗せる');
  await sheet.getByRole('button', { name: 'スマートバー' }).tap();
  await page.getByText('重ねられるのは10個までです。どれかを外してから足してください。').waitFor();
  await tap('OK');
  expect(await page.getByText('出す時間').count()).toBe(0);
  expect(stored()).toHaveLength(11);
});

test('of all overlays that could be added, only a few that are in sight are live, and none afterwards', async () => {
  const { page, sheet, tap } = await openFrame([], { STUDIO_OVERLAYS_PREVIEW: NEW_OVERLAYS.map(({ id }) => id) });
  const live = page.locator('.shelf iframe');
  await inPage(
    page,
    `(() => {
    window.most = 0;
    const count = () => { most = Math.max(most, document.querySelectorAll('.shelf iframe').length) };
    new MutationObserver(count).observe(document.body, { subtree: true, childList: true });
  })()`,
  );
  await tap('乗せる');
  expect(await sheet.locator('.shelf-card').count()).toBeGreaterThan(60);
  for (const card of ['ギフトランキング', 'Win / ゴール']) {
    await sheet.getByText(card).scrollIntoViewIfNeeded();
    await expect.poll(() => live.count()).toBe(6);
  }
  await tap('閉じる');
  await expect.poll(() => live.count()).toBe(0);
  expect(await inPage(page, 'most')).toBe(6);
});
