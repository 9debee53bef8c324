/** Wheels and gachas in rules: the member site draws, and the result has its effect here. */
import type { Locator } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { WHEEL } from '../../practice/pages/overlay-cards/lists.ts';
import { asList, asRecord } from '../../src/rules/values.ts';
import { usePractice } from '../browser.ts';
import { hands, startStudio } from './studio.ts';

const studio = usePractice(startStudio);
const SET = 'はじめてのマイクラ耐久（5勝で終われる）';

async function openSet() {
  const editor = hands(await studio.open('/', { width: 1280, height: 1000 }));
  await editor.openSet(SET);
  const dialog = editor.page.getByRole('dialog', { name: /アクション/ });
  const inDialog = (name: string) => dialog.getByRole('button', { name, exact: true });
  return {
    ...editor,
    dialog,
    inDialog,
    newRule: async (name: string) => {
      await editor.page.getByTitle('アクションを追加').first().click();
      await dialog.getByRole('textbox', { name: 'アクション名' }).fill(name);
    },
    /** A step that draws from one of the card's lists. */
    addDraw: async (card: string, list: string) => {
      await inDialog('追加').click();
      await inDialog('オーバーレイ').click();
      await dialog.getByRole('group', { name: card }).getByRole('button', { name: list }).click();
    },
    save: async () => {
      await inDialog('保存').click();
      await dialog.waitFor({ state: 'detached' });
    },
  };
}

const ruleNamed = (name: string) =>
  studio.practice.site.data.rows('actions').find((rule) => rule.name === name) ?? expect.fail(name);
/** As they are stored. */
const stored = (name: string) => asRecord(ruleNamed(name).params_json);
const cardOf = (kind: string) => studio.practice.site.data.account('overlay_cards')[kind];

test('what a wheel stops at counts a win, and what comes out of a gacha runs its rule', async () => {
  const { site } = studio.practice;
  const stream = await studio.open(`${site.url}/o/practice-overlays?view=roulette-wheel`);
  const { page, dialog, newRule, addDraw, save, onCard } = await openSet();
  await newRule('盤を回す');
  await addDraw('オーバーレイの「ルーレット」のカード', '罰ゲーム');
  const hits = dialog.getByRole('combobox', { name: '当たったら' });
  for (const place of [0, 1, 2]) await hits.nth(place).selectOption('Win ＋2');
  await dialog.getByRole('textbox', { name: '項目', exact: true }).first().fill('スクワット');
  await save();
  expect(ruleNamed('盤を回す')).toMatchObject({
    device: 'mix',
    params_json: { steps: [{ type: 'wheel', target: 'wheel', tpl: 2, hits: Array(3).fill({ k: 'win', d: 2 }) }] },
  });

  await newRule('ガチャから');
  await addDraw('オーバーレイの「ガチャ」のカード', 'ごほうびガチャ');
  for (const place of [0, 1, 2]) await hits.nth(place).selectOption('アクション「盤を回す」');
  await save();
  await onCard('ガチャから', '実行');
  // The stream has the item's new name, and the set its wins.
  await stream.getByText('スクワット', { exact: true }).waitFor();
  await page.locator('.counter, section').filter({ hasText: '数値の補正' }).getByText('2', { exact: true }).waitFor();
});

test('an item that is deleted in a rule takes its hits along, in every step with the same list', async () => {
  const { page, dialog, inDialog, newRule, addDraw, save } = await openSet();
  await newRule('2回まわす');
  for (const _ of [1, 2]) await addDraw('オーバーレイの「ルーレット」のカード', 'ルーレット');
  const hits = dialog.getByRole('combobox', { name: '当たったら' });
  await hits.nth(1).selectOption('ゴール ＋1');
  await hits.nth(8).selectOption('Win −1');
  await dialog.locator('.draw-entry').first().getByRole('button', { name: '削除' }).click();
  await save();
  expect(stored('2回まわす').steps).toMatchObject([
    { hits: [{ k: 'goal', d: 1 }] },
    { hits: [null, { k: 'win', d: -1 }] },
  ]);

  await page.getByRole('article').filter({ hasText: '2回まわす' }).getByRole('heading').click();
  await dialog.getByRole('textbox', { name: '説明' }).fill('x');
  await inDialog('オーバーレイの「ルーレット」を開く').first().click();
  await page.getByRole('alertdialog').getByRole('button', { name: '移る' }).click();
  const card = page.getByRole('article').filter({ hasText: '1つで3種類のルーレット' });
  const items = card.getByRole('textbox', { name: '項目', exact: true });
  await expect.poll(() => items.count()).toBe(5);
  await card.getByRole('button', { name: '削除' }).first().dblclick({ delay: 100 });
  expect(await items.count()).toBe(4);
});

test('what an item sets off stays with it in all sets, wherever it is deleted, and comes back with it', async () => {
  const { site } = studio.practice;
  const { data } = site;
  const ITEMS = ['名前を呼ぶ', 'ハートのポーズ', 'リクエスト'];
  const LIST = 1;
  const step = {
    type: 'wheel',
    target: 'wheel',
    tpl: LIST,
    hits: ITEMS.map((_, place) => ({ k: 'win', d: place + 1 })),
  };
  const names = ['ここで回す', '別のセットで回す'];
  const open = data.rows('sets').find(({ name }) => name === SET);
  const other = data.rows('sets').find(({ name }) => name !== SET);
  for (const [place, set] of [open, other].entries()) {
    const id = data.newId('actions');
    const trigger = { type: 'gift', data: { giftName: 'Rose' } };
    const params = { steps: [{ type: 'wait', sec: 1 }, step] };
    const row = { id, set_id: set?.id, name: names[place], sort_order: 99, enabled: 1, repeat_count: 1, device: 'mix' };
    data.save('actions', { ...row, trigger_json: trigger, params_json: params });
  }
  /** What a viewer who pays now can get. */
  const drawn = () => {
    const { sets } = asRecord(asRecord(cardOf('roulette-wheel')).wheel ?? WHEEL);
    const items = asList(asList(sets)[LIST]).map((item) => asRecord(item).t);
    return names.map((name) => {
      const { hits } = asRecord(asList(stored(name).steps)[1]);
      return items.map((item, place) => [item, asRecord(asList(hits)[place]).d ?? null]);
    });
  };
  const own = (...items: string[]) => names.map(() => items.map((item) => [item, ITEMS.indexOf(item) + 1]));
  const wrong: unknown[] = [];
  let failing = '';
  for (const write of ['save', 'saveAccount'] as const) {
    const done = data[write].bind(data) as (...given: unknown[]) => void;
    vi.spyOn(data, write).mockImplementation((...given: unknown[]) => {
      if (asRecord(given[1]).name === failing) throw new Error('full');
      done(...given);
      wrong.push(
        ...drawn()
          .flat()
          .filter(([item, hit]) => hit && hit !== ITEMS.indexOf(String(item)) + 1),
      );
    });
  }

  const { page, dialog, inDialog } = await openSet();
  const remove = (where: Locator) => where.locator('.draw-entry').first().getByRole('button', { name: '削除' }).click();
  const openRule = () => page.getByRole('article').filter({ hasText: 'ここで回す' }).getByRole('heading').click();
  await openRule();
  await remove(dialog);
  await inDialog('キャンセル').click();
  await expect.poll(drawn).toEqual(own('ハートのポーズ', 'リクエスト'));

  await openRule();
  await inDialog('オーバーレイの「ルーレット」を開く').click();
  const card = page.getByRole('article').filter({ hasText: '1つで3種類のルーレット' });
  await card.waitFor();
  // The first one takes back that the card has opened this list.
  for (const _ of [1, 2]) await page.keyboard.press('Control+z');
  await expect.poll(drawn).toEqual(own(...ITEMS));
  await card.getByRole('button', { name: 'ごほうび' }).click();
  await remove(card);
  await expect.poll(drawn).toEqual(own('ハートのポーズ', 'リクエスト'));
  await page.keyboard.press('Control+z');
  await expect.poll(drawn).toEqual(own(...ITEMS));

  // What was done quickly is undone at once: then the card shows the first list again.
  await card.getByRole('button', { name: 'ごほうび' }).click();
  // Nobody knows whether the list has arrived, until it is sent again.
  site.answer('PUT /api/web/overlays/roulette-wheel', { status: 503 });
  await remove(card);
  await card.getByText('保存できませんでした').waitFor();
  site.answer('PUT /api/web/overlays/roulette-wheel', null);
  await page.evaluate('dispatchEvent(new Event("focus"))');
  await expect.poll(drawn, { timeout: 15_000 }).toEqual(own('ハートのポーズ', 'リクエスト'));
  // One rule can't be written: the list stays, and the others have back what they had.
  failing = '別のセットで回す';
  await page.keyboard.press('Control+z');
  await card.getByText('保存できませんでした').waitFor();
  expect(drawn()).toEqual(own('ハートのポーズ', 'リクエスト'));
  expect(wrong).toEqual([]);
  vi.restoreAllMocks();
});

test('an item that is added right before the page is left is there when it comes back', async () => {
  const { page, inDialog } = await openSet();
  await page.getByRole('article').filter({ hasText: '2回まわす' }).getByRole('heading').click();
  await inDialog('オーバーレイの「ルーレット」を開く').first().click();
  const card = page.getByRole('article').filter({ hasText: '1つで3種類のルーレット' });
  const items = card.getByRole('textbox', { name: '項目', exact: true });
  await items.first().waitFor();
  const before = await items.count();
  await card.getByRole('button', { name: '項目を追加' }).click();
  await page.reload();
  await expect.poll(() => items.count()).toBe(before + 1);
});

test('a rule whose card cannot be read keeps its wheel, and the card what it holds', async () => {
  const { site } = studio.practice;
  const before = cardOf('roulette-wheel');
  site.answer('GET /api/web/overlays/roulette-wheel', { status: 503 });
  const { page, dialog, save } = await openSet();
  await page.getByRole('article').filter({ hasText: '2回まわす' }).getByRole('heading').click();
  await dialog.getByText('カードの設定を読み込めませんでした').first().waitFor();
  const rule = stored('2回まわす');
  await dialog.getByRole('textbox', { name: '説明' }).fill('メモ');
  await save();
  site.answer('GET /api/web/overlays/roulette-wheel', null);
  expect(stored('2回まわす')).toEqual({ ...rule, description: 'メモ' });
  expect(cardOf('roulette-wheel')).toEqual(before);
});

test('wins have an overlay of their own beside the smart bar', async () => {
  const { site } = studio.practice;
  const { page } = await openSet();
  const box = page.getByRole('region', { name: 'Win / ゴール' });
  const shown = box.locator('iframe').contentFrame().locator('body');
  await shown.getByText(/ゴール \d/).waitFor();
  await box.getByRole('button', { name: '設定' }).click();
  await page.getByRole('combobox', { name: '形' }).selectOption('ゴールだけ');
  await expect.poll(() => shown.getByText('勝').count()).toBe(0);
  await expect.poll(() => cardOf('kit-win-goal')).toMatchObject({ shape: 'goal' });
  await page.keyboard.press('Control+z');
  await shown.getByText('勝').waitFor();
  const stream = await studio.open(`${site.url}/o/practice-overlays?view=kit-win-goal`);
  await stream.getByText(/^ゴール \d+$/).waitFor();
});
