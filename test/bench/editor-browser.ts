import { type BrowserContextOptions, chromium } from 'playwright-core';
import { findBrowser } from '../../src/common/browser.ts';
import { earlierVisits } from '../browser.ts';
import type { Studio } from '../editor/studio.ts';

/** The browser of a streamer who has opened the editor before. Each page has a window of its own. */
export async function editorBrowser(studio: Studio) {
  const executablePath = findBrowser();
  const browser = await chromium.launch({ ...(executablePath && { executablePath }) });
  const usual = { locale: 'ja-JP', viewport: { width: 1280, height: 800 }, storageState: earlierVisits(studio) };
  return {
    newPage: async (options?: BrowserContextOptions) => (await browser.newContext({ ...usual, ...options })).newPage(),
    close: () => browser.close(),
  };
}
