/** From a game to a set that works, and on to a friend: in a real browser, with the server and the member site behind it. */
import { expect, test } from 'vitest';
import { asRecord } from '../../src/rules/values.ts';
import { usePractice } from '../browser.ts';
import { fetch } from '../fetch.ts';
import { hands, startStudio } from './studio.ts';

const studio = usePractice(startStudio);

const DRAGON = '耐久！ドラゴンを倒すまで終われない';
const WELCOME = '初見さん歓迎セット';
const VILLAGE = 'サバイバル耐久';
const SURVIVAL = 'Minecraft サバイバル';
const SKY = 'Minecraft アスレチック';
const SHOP = 'Thimblecrow';
const NEW_SET = `/api/web/send-games/${SHOP.toLowerCase()}/new-set`;

async function openEditor() {
  const page = await studio.open('/', { width: 1280, height: 900 });
  const window = page.getByRole('dialog');
  return {
    ...hands(page),
    window,
    inWindow: (button: string) => window.getByRole('button', { name: button, exact: true }).click(),
    windowText: async () => (await window.allTextContents()).join(''),
  };
}

test('a game becomes a set, its world comes, and a friend has the set from its code', async () => {
  const editor = await openEditor();
  const { page } = editor;
  await editor.onCard(SURVIVAL, '説明');
  await expect.poll(editor.windowText).toContain('略奪隊');
  await editor.inWindow('新しく作る');
  // The streamer has played it before.
  await expect.poll(editor.windowText).toContain(`${SURVIVAL}のセットがもうあります`);
  expect(await editor.windowText()).toContain(DRAGON);
  await editor.inWindow('新しく作る');
  await expect.poll(editor.title).toBe(VILLAGE);
  await expect.poll(editor.news).toContain('プラグイン/ワールドの準備が完了しました');

  await editor.goBack();
  // The newest one first. Cards name their template, too.
  const made = () => editor.setNames().then((names) => names.filter((name) => name === VILLAGE).length);
  await editor.card(VILLAGE).first().getByRole('button', { name: '共有コードを書き出す' }).click();
  await expect.poll(editor.windowText).toContain('（3アクション）');
  const field = page.getByRole('textbox');
  const code = await field.inputValue();
  await page.keyboard.press('Escape');

  await editor.press('コードを取り込む');
  await editor.inWindow('取り込む');
  await expect.poll(editor.windowText).toContain('共有コードを貼り付けてください');
  await field.fill(code.slice(0, 300));
  await editor.inWindow('取り込む');
  await expect.poll(editor.windowText).toContain('共有コードが壊れています');
  await field.fill(code);
  await editor.inWindow('取り込む');
  await expect.poll(made).toBe(2);
  await expect.poll(() => editor.window.count()).toBe(0);
});

test('what takes its time takes nobody away from what is being done by then', async () => {
  const { site } = studio.practice;
  const editor = await openEditor();
  const { id } = site.data.rows('sets').find((set) => set.name === DRAGON) ?? {};
  const slow = [`/api/web/sets/${id}/export-code`, NEW_SET];
  const { promise: arrives, resolve: arrive } = Promise.withResolvers<void>();
  for (const path of slow) site.answer(path, { arrives });
  const answers = ['export-code', 'new-set'].map((path) =>
    editor.page.waitForResponse((response) => response.url().endsWith(path)),
  );
  await editor.onCard(DRAGON, '共有コードを書き出す');
  await editor.onCard(SHOP, '新しく作る');
  expect(await editor.card(SHOP).last().textContent()).toContain('作成中…');
  await editor.openSet(WELCOME);
  await expect.poll(editor.title).toBe(WELCOME);
  arrive();
  await Promise.all(answers);
  await editor.page.waitForTimeout(200);
  expect([await editor.title(), await editor.window.count()]).toEqual([WELCOME, 0]);
  await editor.goBack();
  await expect.poll(editor.setNames).toContain(SHOP);
  for (const path of slow) site.answer(path, null);
});

const EMPTY = '新しいセット';

test.each([
  ['nothing', '/api/web/sets', EMPTY],
  ['a game', '/api/web/send-games/selvedge/new-set', 'Selvedge'],
  ['a template', '/api/web/sets/import-code', 'はじめての企画'],
  ['a code', '/api/web/sets/import-code', WELCOME],
])('of %s one set is made, and the next press opens it when its answer got lost', async (from, path, name) => {
  const { site, url } = studio.practice;
  const editor = await openEditor();
  if (from === 'a code') {
    const { id } = site.data.rows('sets').find((set) => set.name === name) ?? {};
    const shared = await fetch(`${url}/api/web/sets/${id}/export-code`);
    await editor.press('コードを取り込む');
    await editor.page.getByRole('textbox').fill(String(asRecord(await shared.json()).code));
  }
  const press = () => {
    if (from === 'nothing') return editor.press('空のセットを新規作成');
    if (from === 'a code') return editor.inWindow('取り込む');
    return editor.onCard(from === 'a game' ? name : '雑談', '新しく作る');
  };
  const known = site.data.rows('sets').length;
  site.answer(`POST ${path}`, 'lost');
  await press();
  // The streamer has an older set of it.
  if (from === 'a template') await editor.inWindow('新しく作る');
  await expect.poll(async () => (await editor.news()) + (await editor.windowText())).toMatch(/失敗|ませんでした/);
  // Sooner it would be the second half of a double press.
  await editor.page.waitForTimeout(600);
  // By another device, in the same moment.
  site.data.save('sets', { id: site.data.newId('sets'), name: 'よそで作った' });
  site.answer(`POST ${path}`, null);
  await (from === 'nothing' || from === 'a code' ? press() : editor.inWindow('新しく作る'));
  await expect.poll(editor.title).toBe(name);
  expect(site.data.rows('sets')).toHaveLength(known + 2);
});

test('who reloads the page while a set is being made gets that one by the next press, and then another', async () => {
  const { site } = studio.practice;
  const editor = await openEditor();
  const count = () => site.data.rows('sets').length;
  const known = count();
  const { promise: arrives, resolve: arrive } = Promise.withResolvers<void>();
  site.answer('POST /api/web/sets', { arrives });
  await editor.press('空のセットを新規作成');
  await expect.poll(count).toBe(known + 1);
  await editor.page.reload();
  site.answer('POST /api/web/sets', null);
  for (const made of [1, 2]) {
    await editor.press('空のセットを新規作成');
    await expect.poll(editor.title).toBe(EMPTY);
    expect(count()).toBe(known + made);
    await editor.goBack();
    // The program lets no write to the sets overtake this one.
    arrive();
  }
});

test('a refusal says why and leaves the button usable; while the site is silent the window stays', async () => {
  const { site } = studio.practice;
  const editor = await openEditor();
  site.answer('/api/web/templates/3/share-code', {
    status: 409,
    json: { error: 'full', message: 'セットは30個までです' },
  });
  await editor.onCard(SKY, '新しく作る');
  await editor.inWindow('天空アスレ で新しく作る');
  await expect.poll(editor.windowText).toContain('セットは30個までです');

  site.answer('/api/web/templates/3/share-code', 'never');
  await editor.inWindow('天空アスレ で新しく作る');
  for (let press = 0; press < 3; press++) await editor.page.keyboard.press('Escape');
  await expect.poll(editor.windowText).toContain('作成中…');
  expect(await editor.windowText()).not.toContain('セットは30個までです');
  site.answer('/api/web/templates/3/share-code', null);
});

test('games that can not be read never look like none', async () => {
  const { site } = studio.practice;
  site.answer('/api/web/categories', { status: 200, json: [] });
  const editor = await openEditor();
  await expect.poll(editor.news).toContain('ゲームの一覧を読み込めませんでした');
  site.answer('/api/web/categories', null);
  await editor.press('もう一度読み込む');
  await expect.poll(editor.setNames).toContain(SURVIVAL);
});

test('the windows without a button of their own offer what is published, and make sets of it', async () => {
  const editor = await openEditor();
  await expect.poll(editor.setNames).toContain(SURVIVAL);
  await editor.page.evaluate('openSubcategoryModal(1)');
  await editor.inWindow('建築');
  await expect.poll(editor.windowText).toContain('この種別のテンプレートがありません');
  await editor.page.keyboard.press('Escape');

  await editor.page.evaluate('openPosterWall()');
  await editor.inWindow('雑談');
  await editor.inWindow('このテンプレートで作成');
  await expect.poll(editor.title).toBe('はじめての企画');
});
