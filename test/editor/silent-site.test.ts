/** The member site takes every question and answers none, while the streamer goes on with what lies on this machine. */
import type { Page, Request } from 'playwright-core';
import { expect, test } from 'vitest';
import { startPracticeDownloads } from '../../practice/minecraft/downloads.ts';
import { inPage, usePractice } from '../browser.ts';
import { fetch } from '../fetch.ts';
import { gameEnvironment } from '../game-environment.ts';
import { closeLater } from '../server.ts';
import { hands, startStudio } from './studio.ts';

const studio = usePractice(async () => {
  const downloads = await startPracticeDownloads();
  closeLater(downloads);
  return startStudio({
    env: gameEnvironment(downloads.hosts),
    prepare: (data) => data.saveAccount('profile', { tiktokId: 'practice', minecraftUsername: 'Practice' }),
  });
});

const FIRST = 'はじめてのマイクラ耐久（5勝で終われる）';
const PRESSES = ['/api/web/sets/1/active', '/api/mc-server/start', '/api/live/connect'];
/** On a machine that does nothing else it takes less than 100. A press that waits for the site takes thousands. */
const QUICK_MS = 1500;

test('what needs no member site is as quick as ever while the site is silent, and the shell too', async () => {
  const { site, url } = studio.practice;
  // Also for a second try.
  site.answer('*', null);
  // A browser holds six connections to one server, and a question that waits keeps one.
  let toShell = 0;
  let mostToShell = 0;
  const asksShell = (request: Request) => request.url().endsWith('/api/pavlok/status');
  const before = async (page: Page) => {
    const ended = (request: Request) => asksShell(request) && toShell--;
    page.on('requestfinished', ended).on('requestfailed', ended);
    page.on('request', (request) => {
      if (asksShell(request)) mostToShell = Math.max(mostToShell, ++toShell);
    });
  };
  const editor = hands(await studio.open('/', { width: 1280, height: 900, before }));
  const { page, press } = editor;
  await expect.poll(editor.setNames).toContain(FIRST);
  site.answer('*', 'never');
  await editor.openSet(FIRST);
  await expect.poll(async () => (await fetch(`${url}/api/site-ping`)).json()).toEqual({ ok: false });
  await editor.goBack();

  // What the page has asked by now is on its way back.
  await page.waitForTimeout(500);
  await inPage(page, 'performance.clearResourceTimings()');
  await editor.openSet(FIRST);
  await press('起動');
  await press('配信に接続');
  const waits = () =>
    inPage<[path: string, ms: number][]>(
      page,
      "performance.getEntriesByType('resource').map(({ name, duration }) => [new URL(name).pathname, duration])",
    );
  const pressed = async () => (await waits()).filter(([path]) => PRESSES.includes(path));
  await expect.poll(pressed).toHaveLength(PRESSES.length);
  for (const [path, ms] of await pressed()) expect(ms, path).toBeLessThan(QUICK_MS);
  expect(mostToShell).toBe(1);
});
