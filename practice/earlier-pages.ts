/**
 * The streamer's earlier pages in a visible browser, beside `npm start`: `npx node practice/earlier-pages.ts`. No address
 * of the program leads to them, so the browser itself answers for it.
 */
import { join } from 'node:path';
import { type BrowserContext, chromium } from 'playwright-core';
import { findBrowser } from '../src/common/browser.ts';

const PAGES = ['streamer', 'admin'] as const;
export type EarlierPage = (typeof PAGES)[number];

/** From then on /streamer and /admin are there for this browser. */
export async function showEarlierPages(browser: BrowserContext): Promise<void> {
  // Else it takes the pages for some from the web, and refuses their line to this machine.
  await browser.grantPermissions(['local-network-access']);
  for (const name of PAGES) {
    const path = join(import.meta.dirname, '..', 'views', `${name}.html`);
    await browser.route(`**/${name}`, (route) => route.fulfill({ contentType: 'text/html', path }));
  }
}

if (import.meta.main) {
  const url = `http://localhost:${Number(process.env.QVR_PORT) || 3000}`;
  const executablePath = findBrowser();
  const browser = await chromium.launch({ headless: false, ...(executablePath && { executablePath }) });
  const context = await browser.newContext({ viewport: null, locale: 'ja-JP' });
  await showEarlierPages(context);
  // The program's own page signs the browser in.
  const [first = await context.newPage()] = context.pages();
  await first.goto(url);
  for (const name of PAGES) await (await context.newPage()).goto(`${url}/${name}`);
  browser.once('disconnected', () => process.exit());
}
