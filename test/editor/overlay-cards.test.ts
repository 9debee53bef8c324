/** The overlays that the member site draws, from their cards in the editor to the streaming software. */
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { inPage, usePractice } from '../browser.ts';
import { fetch } from '../fetch.ts';
import { signIn } from '../sign-in.ts';
import { hands, startStudio } from './studio.ts';

const studio = usePractice(startStudio);

const ask = (path: string, init?: RequestInit) => fetch(studio.practice.url + path, init);

test('a module comes from the site as it is, and a test that reaches no overlay is no success', async () => {
  const module = await ask('/overlays/jar.js?v=1');
  expect([await module.text(), module.headers.get('cache-control')]).toEqual([
    'OverlayRuntime.register("jar");',
    'max-age=60',
  ]);
  expect((await ask('/overlays/..%2fapi%2fsync%2fpull')).status).toBe(404);
  expect((await ask('/api/web/overlays/kit-dice')).status).toBe(404);

  /** To one overlay, and to all. */
  const tryOut = () =>
    Promise.all(
      [{ target: 'jar' }, {}].map(async (to) => {
        const body = JSON.stringify({ kind: 'gift', ...to });
        const headers = { 'content-type': 'application/json' };
        return (await ask('/api/web/test-send', { method: 'POST', headers, body })).status;
      }),
    );
  expect(await tryOut()).toEqual([200, 200]);
  studio.practice.site.answer('POST /api/web/test-send', { status: 503 });
  expect(await tryOut()).toEqual([503, 503]);
  studio.practice.site.answer('POST /api/web/test-send', null);
});

async function openTab(at = '/', before?: (page: Page) => Promise<unknown>) {
  const editor = hands(await studio.open(at, { width: 1280, height: 900, ...(before && { before }) }));
  await editor.press('オーバーレイ');
  const shelf = (name: string) => editor.page.getByRole('button', { name: new RegExp(`^${name} \\d`) });
  /** Scrolls to the card, where its preview begins. */
  const cardOf = async (name: string) => {
    const card = editor.card(name);
    await card.scrollIntoViewIfNeeded();
    return { card, preview: card.locator('iframe').contentFrame().locator('body') };
  };
  return { ...editor, shelf, cardOf };
}

const saved = () => studio.practice.site.data.account('overlay_cards');
const jarOnStream = async () => {
  const page = await studio.open(`${studio.practice.site.url}/o/practice-overlays?view=jar`);
  return page.locator('body');
};

test('a gift falls into the jar, as large as the slider says, on stream and as a test', async () => {
  const stream = await jarOnStream();
  const { page, shelf, cardOf } = await openTab();
  await page.getByRole('searchbox', { name: 'オーバーレイを探す' }).fill('ＢＯＴＴＬＥ');
  await page.getByText('見つかりませんでした').waitFor();
  await page.getByRole('searchbox', { name: 'オーバーレイを探す' }).fill('ぼとる');
  const { card, preview } = await cardOf('ギフトボトル');
  const size = async (body: Locator) =>
    /--size: ([\d.]+)/.exec((await body.locator('.stage').getAttribute('style')) ?? '')?.[1];
  await expect.poll(() => size(preview)).toBe('1');
  await preview.evaluate('window.isTheSame = true');

  await card.getByRole('slider', { name: '大きさ' }).press('ArrowRight');
  await expect.poll(() => size(preview)).toBe('1.1');
  await expect.poll(() => size(stream)).toBe('1.1');
  await page.keyboard.press('Control+z');
  await expect.poll(() => size(stream)).toBe('1');
  const full = card.getByRole('spinbutton', { name: 'いっぱいになるコイン' });
  for (const [typed, shown] of [
    ['0', '1'],
    ['', '300'],
  ] as const) {
    await full.fill(typed);
    await full.blur();
    expect(await full.inputValue()).toBe(shown);
  }

  await card.getByRole('button', { name: 'どこのギフトで・何を送るかを選ぶ' }).click();
  await page.getByRole('button', { name: /^いっぱいになるギフト/ }).click();
  for (const body of [preview, stream]) await body.getByText('500 / 300').waitFor();
  await card.getByText('テスト中').waitFor();
  await card.getByRole('button', { name: 'プレビューに戻す' }).click();
  await card.getByText('プレビュー', { exact: true }).waitFor();
  expect(await preview.evaluate('window.isTheSame')).toBe(true);

  // Somebody sends a real one, by chance the same: it begins anew, and the preview isn't told.
  const former = await stream.locator('img').elementHandle();
  const streamer = (await signIn(studio.practice.url)).connect();
  onTestFinished(() => void streamer.close());
  streamer.emit('testSend', { username: 'local-user', kind: 'gift', setId: 1 });
  await expect.poll(() => former?.isVisible()).toBe(false);
  await expect.poll(() => stream.locator('img').count()).toBe(1);

  await page.getByRole('searchbox', { name: 'オーバーレイを探す' }).fill('');
  await shelf('情報').click();
  await card.waitFor({ state: 'detached' });
});

test('what was changed last is what is saved, whatever the site does meanwhile', async () => {
  const { site } = studio.practice;
  const { page, shelf, cardOf } = await openTab();
  await shelf('ゴール').click();
  const { card, preview } = await cardOf('フォローの目標');
  const title = card.getByRole('textbox', { name: 'タイトル' });

  // The preview goes back with the form, also to what was never stored.
  await title.fill('ためし');
  await preview.getByText('ためし').waitFor();
  await title.blur();
  await page.keyboard.press('Control+z');
  await preview.getByText('今日の目標').waitFor();

  site.answer('PUT /api/web/overlays/goal-follow', { status: 503 });
  await title.fill('あと少し');
  await card.getByText('保存できませんでした').waitFor();
  await shelf('企画').click();
  await card.waitFor({ state: 'detached' });
  await shelf('ゴール').click();
  await cardOf('フォローの目標');
  await card.getByText('保存できませんでした').waitFor();
  expect(await title.inputValue()).toBe('あと少し');

  site.answer('PUT /api/web/overlays/goal-follow', { lateMs: 600 });
  await title.fill('もう');
  await page.waitForTimeout(500);
  await title.fill('もうすぐ');
  // The window is closed before anything is stored.
  await page.close({ runBeforeUnload: true });
  await expect.poll(saved).toMatchObject({ 'goal-follow': { title: 'もうすぐ' } });
  site.answer('PUT /api/web/overlays/goal-follow', null);
});

test.each([
  ['a preview', '/o/practice-overlays'],
  ['a script of a preview', '/overlays/_page.js'],
])('%s that could not be loaded is told, and comes as soon as the streamer looks again', async (_, path) => {
  const { site } = studio.practice;
  site.answer(path, { status: 503 });
  const { page, shelf, cardOf } = await openTab();
  await shelf('ゴール').click();
  const { card, preview } = await cardOf('サブスクの目標');
  await card.getByText('プレビューを読み込めませんでした').waitFor();
  site.answer(path, null);
  await inPage(page, "dispatchEvent(new Event('focus'))");
  await preview.getByText('今日の目標').waitFor();
});

test('settings that could not be read are not saved over, until the streamer wants new ones', async () => {
  const { site } = studio.practice;
  site.data.saveAccount('overlay_cards', { 'goal-sub': { title: 'いつもの' } });
  site.answer('GET /api/web/overlays/goal-sub', { status: 503 });
  const { page, shelf, cardOf } = await openTab();
  await shelf('ゴール').click();
  const { card, preview } = await cardOf('サブスクの目標');
  await card.getByText('設定を読み込めませんでした').waitFor();
  await card.getByRole('textbox', { name: 'タイトル' }).fill('ためし');
  await preview.getByText('ためし').waitFor();
  await card.getByText('保存を見送りました').waitFor();
  expect(saved()).toMatchObject({ 'goal-sub': { title: 'いつもの' } });

  site.answer('GET /api/web/overlays/goal-sub', null);
  await card.getByRole('button', { name: '設定を初期化' }).click();
  await expect.poll(saved).toMatchObject({ 'goal-sub': { title: '今日の目標', goal: 100 } });
  await card.getByRole('textbox', { name: 'タイトル' }).fill('新しい目標');
  await expect.poll(saved).toMatchObject({ 'goal-sub': { title: '新しい目標', goal: 100 } });

  // Its way back leads to the last letter.
  await card.getByRole('textbox', { name: 'タイトル' }).pressSequentially('！');
  await card.getByRole('button', { name: '設定を初期化' }).click();
  await expect.poll(saved).toMatchObject({ 'goal-sub': { title: '今日の目標' } });
  await page.keyboard.press('Control+z');
  await expect.poll(saved).toMatchObject({ 'goal-sub': { title: '新しい目標！' } });
});

test('a list that the streamer has made is asked about before the defaults take its place', async () => {
  const { page, shelf, cardOf } = await openTab();
  await shelf('企画').click();
  const { card } = await cardOf('ルーレット');
  await card.getByRole('textbox', { name: '項目', exact: true }).first().fill('逆立ち');
  const wheel = () => JSON.stringify(saved()['roulette-wheel']);
  await expect.poll(wheel).toContain('逆立ち');
  const answer = async (name: string) => {
    await card.getByRole('button', { name: '設定を初期化' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name }).click();
  };
  await answer('キャンセル');
  await card.getByRole('textbox', { name: '名前' }).fill('今夜の盤');
  await expect.poll(wheel).toMatch(/今夜の盤.*逆立ち/);
  await answer('設定を初期化');
  await expect.poll(wheel).not.toContain('逆立ち');
});

test('a star brings its card to the front, here and on the site', async () => {
  const { site } = studio.practice;
  const { shelf, card } = await openTab();
  await shelf('企画').click();
  const star = () => card('福袋').getByRole('button', { name: 'お気に入り' });
  await star().waitFor();
  // Another window has given one, too.
  site.data.saveAccount('editor_prefs', { favorites: ['b-top', 'jar'] });
  await star().click();
  await expect.poll(() => star().getAttribute('aria-pressed')).toBe('true');
  const top = async (name: string) => (await card(name).boundingBox())?.y ?? 0;
  expect(await top('福袋')).toBeLessThan(await top('ルーレット'));
  await expect
    .poll(() => site.data.account('editor_prefs'))
    .toEqual({ favorites: ['kit-top-gift', 'kit-contrib-board', 'jar', 'kit-fukubukuro'] });
  await shelf('お気に入り').click();
  await card('ルーレット').waitFor({ state: 'detached' });
  await card('福袋').waitFor();
});

test('the previews of a tab that was left end after a while, and are back with it', async () => {
  const { page, press, cardOf } = await openTab();
  await page.getByRole('searchbox', { name: 'オーバーレイを探す' }).fill('ぼとる');
  const { preview } = await cardOf('ギフトボトル');
  await preview.locator('.stage').waitFor();
  await page.clock.install();
  await press('ゲーム');
  const running = async () => {
    await page.clock.runFor(20_000);
    return page.locator('.card-preview iframe').count();
  };
  await expect.poll(running).toBe(0);
  await press('オーバーレイ');
  await (await cardOf('ギフトボトル')).preview.locator('.stage').waitFor();
});

test('at a site that has nothing stored or ready yet, a card can be set up, with a theme that only the site knows', async () => {
  const { answer, requests, url } = studio.practice.site;
  answer('GET /api/web/overlays/goal-like', { status: 200, json: {} });
  answer('PUT /api/web/overlays/goal-like', { status: 204 });
  answer('/fx-lib/manifest.json', { status: 200, json: {} });
  const { page, press, choose, shelf, cardOf } = await openTab(`${url}/auth/google/web`, (opened) =>
    opened.route('**/theme-core.js*', async (route) => {
      const body = await (await route.fetch()).text();
      const more = "{ const { options } = QvrTheme; QvrTheme.options = () => [...options(), ['aurora', 'オーロラ']]; }";
      await route.fulfill({ contentType: 'text/javascript', body: `${body}\n${more}` });
    }),
  );
  await shelf('ゴール').click();
  const { card } = await cardOf('いいねの目標');
  const theme = card.getByRole('group', { name: 'テーマ' }).getByRole('button');
  await theme.click();
  await choose('オーロラ');
  await card.getByText('反映', { exact: true }).waitFor();
  expect(await theme.innerText()).toContain('オーロラ');
  const saved = requests.findLast(({ method, path }) => method === 'PUT' && path === '/api/web/overlays/goal-like');
  expect(saved?.body).toEqual({ settings: { colorTheme: 'aurora' } });

  await press('演出');
  await press('セットから作る');
  await page.getByText('素材はまだありません。').waitFor();
});
