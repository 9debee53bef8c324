import type { Page } from 'playwright-core';
import { earlierVisits } from '../browser.ts';
import { startStudio } from '../editor/studio.ts';
import { editorBrowser } from './editor-browser.ts';
import { type Figure, inTurn } from './figure.ts';

/** Of a phone, beside the processor of a computer. */
const TIMES_SLOWER = 4;
const TAB = "document.querySelector('.mobile-tab')";

/** The member site's page for phones until its first tab is seen, beside the whole editor with the same tab in front. */
export async function measurePhonePage(): Promise<Figure[]> {
  const studio = await startStudio();
  const { url } = studio.site;
  const browser = await editorBrowser(studio);
  const storageState = earlierVisits({ url, kept: { ...studio.kept, 'qvr-toptab': 'mobile' } });

  async function open(path: string): Promise<number> {
    const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true, storageState };
    const page = await browser.newPage(phone);
    await page.goto(`${url}/auth/google/web?returnTo=/m`);
    await forgetAll(page);
    await page.goto(url + path, { waitUntil: 'commit' });
    const painted = await page.waitForFunction(`${TAB} && new Promise((done) => {
      requestAnimationFrame(() => setTimeout(() => done(performance.now())));
    })`);
    const took = Number(await painted.jsonValue());
    await page.context().close();
    return took;
  }

  try {
    const costs = await inTurn(
      9,
      () => open('/m'),
      () => open('/'),
    );
    return [{ name: "Phone's page to its first tab, beside the whole editor", unit: 'ms', ...costs, aim: 0.7 }];
  } finally {
    await browser.close();
    await studio.close();
  }
}

/** The streamer is signed in, but opens the site for the first time, on a phone. */
async function forgetAll(page: Page) {
  await page.goto('about:blank');
  const tools = await page.context().newCDPSession(page);
  await tools.send('Network.clearBrowserCache');
  await tools.send('Emulation.setCPUThrottlingRate', { rate: TIMES_SLOWER });
}
