/** An open set at the member site, where the program isn't at hand: what sleeps there, and what works all the same. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { roomEvening } from '../../practice/site/data/room-evening.ts';
import { usePractice } from '../browser.ts';
import { fetch } from '../fetch.ts';
import { hands, startStudio } from './studio.ts';

const site = usePractice(async () => {
  const studio = await startStudio({ prepare: roomEvening });
  return { ...studio, url: studio.site.url, program: studio.url };
});
const FIRST = 'はじめてのマイクラ耐久（5勝で終われる）';

async function openAt(url: string, set = FIRST, before?: (page: Page) => Promise<unknown>) {
  const page = await site.open(url, { width: 1280, height: 900, ...(before && { before }) });
  const editor = hands(page);
  await page.getByRole('button', { name: 'ゲーム', exact: true }).click();
  await editor.openSet(set);
  return { ...editor, numbers: () => page.locator('.counter output').allTextContents() };
}

test('what needs the program says so, and asks nobody for it', async () => {
  const { page, press, beside, fold, goBack, openSet, news } = await openAt('/auth/google/web');
  await expect.poll(beside).toMatch(/^サーバーやゲームの起動はPC版アプリで行います。.*ワールドリセット/s);
  await press('起動');
  await expect.poll(news).toContain('この機能はPC版アプリで操作します');
  await fold('チャット設定');
  await expect.poll(beside).toContain('たろう: バラ×10');
  await page.getByText('webから配信をつないだ場合は動きません').waitFor();

  await goBack();
  await openSet('部屋もゲームもギフトしだい');
  await expect.poll(beside).toMatch(/Quakefold\s+アプリで使えます.*Selvedge\s+アプリで使えます/s);
  const asked = site.practice.site.requests.map(({ path }) => path);
  expect(asked.filter((path) => /^\/api\/(player-state|mc-|games|mods)/.test(path))).toEqual([]);
});

test('wins and goal are corrected in the program, and without it at the site until it is back', async () => {
  const { practice } = site;
  const editor = await openAt('/auth/google/web');
  const { page, press, numbers, news } = editor;
  const inProgram = await openAt(practice.program);
  await expect.poll(numbers).toEqual(['0', '5']);
  await press('win を1増やす');
  await expect.poll(inProgram.numbers).toEqual(['1', '5']);
  await expect.poll(numbers).toEqual(['1', '5']);

  await practice.crashServer();
  // The first press is answered last.
  const late = Promise.withResolvers<void>();
  await page.route(
    '**/counters/adjust',
    async (route) => {
      const answer = await route.fetch();
      await late.promise;
      await route.fulfill({ response: answer });
    },
    { times: 1 },
  );
  await press('win を1増やす');
  await expect.poll(() => practice.site.requests.filter(({ path }) => path.endsWith('adjust')).length).toBe(2);
  await press('win を1増やす');
  await expect.poll(numbers).toEqual(['3', '5']);
  const answered = page.waitForResponse('**/counters/adjust');
  late.resolve();
  await answered;
  await expect
    .poll(() => page.frameLocator('iframe[title="スマートバー"]').locator('#v-win').textContent())
    .toBe('3 / 5');
  expect(await numbers()).toEqual(['3', '5']);

  await practice.startServer();
  await expect.poll(inProgram.numbers, { timeout: 15_000 }).toEqual(['3', '5']);
  await press('全部リセット');
  await press('全部0に戻す');
  await expect.poll(news).toContain('全部0に戻しました');
  await expect.poll(inProgram.numbers).toEqual(['0', '5']);

  // Whoever is told that all is 0 must find it so.
  practice.site.answer('/api/web/live-metrics/reset', { status: 409, json: { error: 'not connected' } });
  await press('全部リセット');
  await press('全部0に戻す');
  await expect.poll(news).toContain('配信時間とTikTokデータは配信中だけ戻せます');
  practice.site.answer('/api/web/counters/reset', { status: 200, json: { ok: true, appStale: true } });
  await press('全部リセット');
  await press('全部0に戻す');
  await page.getByRole('alertdialog').getByText('アプリを最新版に更新してください').waitFor();
  for (const path of ['live-metrics', 'counters']) practice.site.answer(`/api/web/${path}/reset`, null);
});

test("a ranking's sample viewers and totals go where they are counted, and with nobody there nothing is left", async () => {
  const { practice } = site;
  const page = await site.open('/auth/google/web', {
    width: 1280,
    height: 900,
    // As in Safari.
    before: (opened) => opened.addInitScript('delete window.requestIdleCallback'),
  });
  const { press, onCard, card, news } = hands(page);
  const viewers = async () => {
    const answer = await fetch(`${practice.program}/api/overlay/ranking?metric=like`);
    return ((await answer.json()) as { viewerStats: object[] }).viewerStats.length;
  };
  const reset = async () => {
    await onCard('いいねランキング', '集計をリセット');
    await press('リセットする');
    await expect.poll(news).toContain('リセットしました');
  };
  await press('オーバーレイ');
  await card('いいねランキング').scrollIntoViewIfNeeded();
  await onCard('いいねランキング', 'テスト送信');
  await expect.poll(viewers).toBe(1);
  await reset();
  expect(await viewers()).toBe(0);

  await practice.crashServer();
  await expect.poll(news).not.toContain('リセットしました');
  await reset();
  await practice.startServer();
});

test('what another device changes comes into the open set, but never under the hand', async () => {
  const { data, realtime, requests } = site.practice.site;
  const hasLine = () => [...realtime.sockets.sockets.values()].some(({ handshake }) => handshake.auth.editor);
  const { page, press, ruleNames } = await openAt('/auth/google/web', FIRST, (opened) =>
    // The site's own part of the page may come after the line.
    opened.route('**/studio-site.js', async (route) => {
      await expect.poll(hasLine).toBe(true);
      await route.continue();
    }),
  );
  await expect.poll(ruleNames).toContain('焼き鳥の差し入れ');
  const rule = data.rows('actions').find(({ name }) => name === '焼き鳥の差し入れ');
  const rename = (name: string) => {
    data.save('actions', { ...rule, name });
    realtime.emit('sync:poke');
  };
  rename('スマホで変えた');
  await expect.poll(ruleNames).toContain('スマホで変えた');

  await page.getByTitle('アクションを追加').first().click();
  const reads = () => requests.filter(({ method, path }) => method === 'GET' && path === '/api/web/actions').length;
  const before = reads();
  rename('もう一度変えた');
  // The list of sets is read all the same.
  await page.waitForResponse('**/api/web/sets');
  expect(reads()).toBe(before);
  await press('キャンセル');
  await expect.poll(ruleNames).toContain('もう一度変えた');

  // While the page has no line, it hears of nothing.
  data.save('actions', { ...rule, name: 'トンネルの中で変えた' });
  for (const { conn } of realtime.sockets.sockets.values()) conn.close();
  await expect.poll(ruleNames).toContain('トンネルの中で変えた');
});
