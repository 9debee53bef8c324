/**
 * The README's pictures, into `docs/`: `npx node practice/pictures.ts`. A streamer is live in English, viewers play along,
 * and the pictures show the editor and the stream.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { NEWS_ID } from '../src/rules/editor/season-news.ts';
import buildFreshPages from '../test/fresh-pages.ts';
import { gameEnvironment } from '../test/game-environment.ts';
import { findTestBrowser } from '../test/headless-shell.ts';
import { cleanUp, closeLater, startTestServer } from '../test/server.ts';
import { signIn } from '../test/sign-in.ts';
import { startPracticeDownloads } from './minecraft/downloads.ts';
import { startGame } from './minecraft/first-start.ts';
import { englishEvening, viewersPlay } from './pictures/evening.ts';
import { startPracticeSite } from './site.ts';
import { startPracticeTiktok } from './tiktok.ts';

const OUT = join(import.meta.dirname, '..', 'docs');

buildFreshPages();
const executablePath = findTestBrowser();
const browser = await chromium.launch({ ...(executablePath && { executablePath }) });
// Or the game server would outlive the program.
process.env.PRACTICE_GAME_ENDS = 'with the program';
const tiktok = await startPracticeTiktok();
const downloads = await startPracticeDownloads();
const site = await startPracticeSite({ token: 'practice-token', signing: tiktok.signing });
closeLater(tiktok, downloads, site);
englishEvening(site.data);
const { url, stop } = await startTestServer({
  token: site.token,
  env: { ...gameEnvironment({ ...tiktok.hosts, ...downloads.hosts }), QVR_SITE_URL: site.url },
});
try {
  await startGame(url);
  const context = await browser.newContext({ locale: 'en-US' });
  await context.addInitScript(`
    localStorage.setItem('qvr-toptab', 'game');
    localStorage.setItem('qvr-news-seen', '${NEWS_ID}');`);
  const stream = await context.newPage();
  await stream.setViewportSize({ width: 1280, height: 720 });
  await stream.setContent(readFileSync(join(import.meta.dirname, 'pictures', 'stage.html'), 'utf8'));
  await stream.evaluate(`new Promise((resolve) => {
    const overlays = document.createElement('iframe');
    overlays.src = '${site.url}/o/practice-overlays?view=my';
    overlays.onload = resolve;
    document.body.append(overlays);
  })`);
  const editor = await context.newPage();
  await editor.setViewportSize({ width: 1280, height: 800 });
  await editor.goto(url);
  await editor.getByRole('article').locator('img, svg').first().click();
  await (await signIn(url)).ask('live/connect', { channelId: '@practice', platform: 'tiktok' });
  await editor.locator('.connect').getByText('Live').waitFor();
  // By then the overlays hear what happens.
  await sleep(1000);
  viewersPlay(tiktok);
  await sleep(2000);
  // The rules, right below the header.
  await editor.evaluate("document.querySelector('.rules-filter').scrollIntoView()");
  await sleep(500);
  await keep(editor, 'editor');
  await keep(stream, 'overlays');
} finally {
  await browser.close();
  await stop();
  await cleanUp();
}
process.exit();

async function keep(page: Page, name: string) {
  const session = await page.context().newCDPSession(page);
  const { data } = await session.send('Page.captureScreenshot', { format: 'webp', quality: 85 });
  writeFileSync(join(OUT, `${name}.webp`), data, 'base64');
}
