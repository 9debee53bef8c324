import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { inPage, useOverlays } from './browser.ts';

const overlays = useOverlays();

/** As another host has it: it hands over all data itself. */
const open = (address = '', options = {}) =>
  overlays.open(`/overlay?view=smart-bar${address}`, { still: true, ...options });
const draw = (page: Page, settings: object, metrics: object = {}) =>
  inPage(page, 'void SmartbarCore.render(data)', { settings, metrics });
/** Each number by its cell, in order. */
const numbers = (page: Page) =>
  inPage<Record<string, string>>(
    page,
    `Object.fromEntries([...document.querySelectorAll('.stat')].map(({ id, textContent }) => [id.slice(5), textContent.replace(/^[$🏆]+/u, '')]))`,
  );
const barStyle = (page: Page, name: string) => inPage(page, 'bar.style.getPropertyValue(data)', name);

test('the bar shows the chosen numbers in their order', async () => {
  const page = await open();
  const shown = async (settings: object, metrics?: object) => {
    await draw(page, settings, metrics);
    return numbers(page);
  };
  const nothingYet = { uptime: '00:00:00', follows: '0', coins: '0', likes: '0', size: '—' };
  expect(Object.entries(await shown({}))).toEqual(Object.entries({ ...nothingYet, win: '0 / 5', climbProgress: '—' }));
  expect(await shown({ showWin: false })).toEqual({ ...nothingYet, climbProgress: '—' });
  const chosen = await shown(
    { smartbarItems: ['likes', 'coins', 'constructor', 'likes'], showCoins: false },
    { 'tiktok.likes': 12_345_678, 'tiktok.coins': 99 },
  );
  expect(Object.entries(chosen)).toEqual([
    ['likes', '12,345,678'],
    ['coins', '99'],
  ]);
  expect(await shown({ smartbarItems: [] })).toEqual({});
});

test('games send their numbers in part, beyond their limits, or not at all', async () => {
  const page = await open();
  const cases: [item: string, settings: object, metrics: object, text: string][] = [
    ['win', {}, { winCurrent: -3 }, '-3 / 5'],
    ['win', { winShowGoal: false }, { winCurrent: 1200, goalCurrent: 3 }, '1,200'],
    ['win', { winGoal: 7 }, { winCurrent: 1, goalCurrent: 0, previewGoalAdd: 2 }, '1 / 0'],
    ['win', { winGoal: 7 }, { winCurrent: 1, goalCurrent: null, previewGoalAdd: 2 }, '1 / 9'],
    ['size', {}, { frameW: 1000, frameH: 6 }, '1000x1000x6'],
    ['size', {}, { frameW: 10, frameH: 0 }, '—'],
    ['climbProgress', {}, { progress: 45.6 }, '46%'],
    ['climbProgress', {}, { progress: -5 }, '-5%'],
    ['climbProgress', {}, { progress: 150 }, '150%'],
    ['climbProgress', {}, {}, '—'],
  ];
  const fills: unknown[] = [];
  for (const [item, settings, metrics, text] of cases) {
    await draw(page, { ...settings, smartbarItems: [item] }, metrics);
    expect([item, metrics, await numbers(page)]).toEqual([item, metrics, { [item]: text }]);
    const isNegative = await inPage(page, "!!document.querySelector('#v-win.neg')");
    expect(isNegative).toBe(text === '-3 / 5');
    if (item === 'climbProgress')
      fills.push(await inPage(page, "document.getElementById('pf-climbProgress').style.width"));
  }
  expect(fills).toEqual(['45.6%', '0%', '100%', '0%']);
});

test('the live time counts on by itself, each second once, and follows the server only when it is off', async () => {
  const page = await open();
  const push = (uptime: number) => draw(page, { smartbarItems: ['uptime'] }, { 'tiktok.uptimeSec': uptime });
  const time = async () => (await numbers(page)).uptime;

  await push(3600);
  expect(await time()).toBe('01:00:00');
  const seen: unknown[] = [];
  for (let second = 0; second < 3; second++) {
    await page.clock.runFor(1000);
    seen.push(await time());
  }
  expect(seen).toEqual(['01:00:01', '01:00:02', '01:00:03']);

  // Half a second later the server is already at the next one, or still at the one before.
  await page.clock.runFor(500);
  for (const [sent, shown] of [
    [3604, '01:00:03'],
    [3602, '01:00:03'],
    [3605, '01:00:05'],
    [360_000, '100:00:00'],
    [0, '00:00:00'],
  ] as const) {
    await push(sent);
    expect(await time()).toBe(shown);
  }
  await page.clock.runFor(5000);
  expect(await time()).toBe('00:00:00');
});

test('numbers of any length have room, whatever the sizes', async () => {
  const page = await open();
  const metrics = {
    'tiktok.uptimeSec': 360_000,
    'tiktok.follows': 1_234_567,
    'tiktok.coins': 123_456_789_012,
    'tiktok.likes': 9_876_543_210,
    winCurrent: -9999,
    goalCurrent: 9999,
    frameW: 1200,
    frameH: 640,
    progress: 41,
  };
  const ends = () =>
    inPage<number>(
      page,
      "Math.max(...[...document.querySelectorAll('.value')].map((value) => value.getBoundingClientRect().right))",
    );
  for (const scale of [50, 100, 200]) {
    await draw(page, { barFontScale: scale, barIconScale: scale, barHeight: 300 }, metrics);
    expect(await ends()).toBeLessThan(1920);
  }
  // A theme draws in the upper right corner, as high as 42 % of the bar.
  const themed = { barTheme: 'cute', barHeight: 150, barFontScale: 200, smartbarItems: ['likes', 'coins'] };
  await draw(page, themed, metrics);
  expect(await ends()).toBeLessThan(1920 - 150 * 0.42);
  await draw(page, {}, {});
  expect(await barStyle(page, '--fit')).toBe('1');
});

test('the editor shows an unsaved look in its preview, and hears how large the bar is', async () => {
  const stage = await overlays.open('/stage?show=smart-bar', { width: 960, still: true });
  const [, frame] = stage.frames();
  if (!frame) throw new Error('no frame');
  await frame.waitForFunction('window.SmartbarCore');
  await inPage(stage, "void (window.heard = [], addEventListener('message', ({ data }) => heard.push(data)))");
  await inPage(stage, 'void frames[0].postMessage(data)', {
    type: 'plumivo-overlay-settings',
    settings: { barHeight: 200, barBgColor: '#abc', smartbarItems: ['coins'] },
  });
  await stage.waitForFunction('heard.length > 0');
  expect(await inPage(stage, 'heard')).toEqual([{ type: 'plumivo-natural-size', w: 1920, h: 200 }]);
  expect(await frame.evaluate('bar.getBoundingClientRect().height')).toBe(100);

  // Data with the saved look comes later.
  await frame.evaluate("SmartbarCore.render({ settings: { barHeight: 80 }, metrics: { 'tiktok.coins': 5 } })");
  expect(await frame.evaluate("[bar.offsetHeight, bar.textContent, bar.style.getPropertyValue('--bar-bg')]")).toEqual([
    200,
    '$5',
    'rgba(8, 8, 12, 0.72)',
  ]);
});

test('a page that polls goes on after a failure, and asks for its own set', async () => {
  const asked: string[] = [];
  const page = await open('&poll=1&setId=7&profileId=2', {
    before: (page: Page) =>
      page.route('**/api/overlay/data?*', (route) => {
        asked.push(new URL(route.request().url()).search.replace(/_t=\d+/, '_t'));
        const metrics = { 'tiktok.coins': asked.length * 10 };
        return asked.length === 2
          ? route.fulfill({ status: 500 })
          : route.fulfill({ json: { settings: { smartbarItems: ['coins'] }, metrics } });
      }),
  });
  await page.locator('#v-coins', { hasText: /^10$/ }).waitFor();
  await page.clock.runFor(5000);
  await expect.poll(() => asked.length).toBe(2);
  expect(await numbers(page)).toEqual({ coins: '10' });
  await page.clock.runFor(5000);
  await page.locator('#v-coins', { hasText: /^30$/ }).waitFor();
  expect(new Set(asked)).toEqual(new Set(['?profileId=2&setId=7&_t']));
});
