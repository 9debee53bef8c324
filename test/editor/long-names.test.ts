/** Names as some streamers give them: without an end, and without a place to break a line. */
import { expect, test } from 'vitest';
import type { StreamerData } from '../../practice/site/data/streamer-data.ts';
import { inPage, usePractice } from '../browser.ts';
import { hands, startStudio } from './studio.ts';

const LONG = 'Donaudampfschifffahrtselektrizitaetenhauptbetriebswerkbauunterbeamtengesellschaft';
const RULE = '焼き鳥の差し入れ';

const studio = usePractice(() => startStudio({ prepare: nameAtLength }));

function nameAtLength(data: StreamerData) {
  for (const table of ['sets', 'flags', 'roulettes', 'overlay_settings'] as const) {
    const [first] = data.rows(table);
    data.save(table, { ...first, name: LONG });
  }
  for (const effect of data.effects) {
    effect.name = LONG;
    effect.trigger = { type: 'chat', data: { mode: 'keyword', keyword: LONG } };
  }
}

/** What must be scrolled sideways to reach its buttons. */
const CUT = `[...document.querySelectorAll('*')]
  .filter((box) => /auto|scroll/.test(getComputedStyle(box).overflowX) && box.scrollWidth > box.clientWidth + 1)
  .map((box) => box.className)`;

test('no name pushes buttons out of view', async () => {
  const { page, press, openSet, card } = hands(await studio.open('/', { width: 900, height: 700 }));
  const expectAllInView = async (text: string) => {
    await page.getByText(text).filter({ visible: true }).first().waitFor();
    expect([text, await inPage(page, CUT)]).toEqual([text, []]);
  };

  await expectAllInView('ゲームを探す');
  await openSet(LONG);
  await expectAllInView(RULE);
  const [flag, roulette] = await card(RULE).locator('.tag-button').all();
  await flag?.click();
  await expectAllInView('フラグ管理');
  // By key: the menu moves with its button while the page above still grows.
  await page.getByRole('menuitem', { name: 'フラグ管理' }).press('Enter');
  await expectAllInView('新しいフラグを追加');
  await page.keyboard.press('Escape');
  await roulette?.click();
  await expectAllInView('ルーレット管理');
  await press('ルーレット管理');
  await expectAllInView('新しいタグを追加');
  await page.keyboard.press('Escape');
  await press('オーバーレイ');
  await press('演出');
  await expectAllInView(LONG);
});

test('no name makes the phone page wider than the phone', async () => {
  const { data, url } = studio.practice.site;
  const set = data.rows('sets').find(({ name }) => name === '雑談のときの荒ぶるニワトリ') ?? expect.fail();
  const [rule] = data.rows('actions').filter(({ set_id }) => set_id === set.id);
  const steps = [{ type: 'webgame', game: 'quillhop', pick: LONG }];
  const sound = { url: '/wa/1.mp3', name: LONG };
  const trigger = { type: 'gift', data: { giftName: LONG } };
  data.save('actions', { ...rule, name: `${LONG}!`, trigger_json: trigger, params_json: { steps, sound } });

  const page = await studio.open(`${url}/auth/google/web?returnTo=/m`, { phone: true });
  await page.getByText(set.name as string).tap();
  await page.getByText(LONG).first().waitFor();
  expect(await inPage(page, 'innerWidth')).toBe(390);
  await page.locator('.phone-rule-open').first().tap();
  await page.getByText('メモ（自分用）').waitFor();
  expect(await inPage(page, CUT)).toEqual([]);
});
