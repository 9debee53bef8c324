import type { Page } from 'playwright-core';
import { startStudio } from '../editor/studio.ts';
import { editorBrowser } from './editor-browser.ts';
import { type Figure, inTurn } from './figure.ts';
import { timeToPaint } from './paint.ts';

/** What feels like at once. */
const AT_ONCE_MS = 100;

/** A press on a set until it is open, beside a page that has both views at hand and asks nobody. */
export async function measureEditor(): Promise<Figure[]> {
  const studio = await startStudio();
  const browser = await editorBrowser(studio);

  async function press(page: Page, selector: string): Promise<number> {
    const former = await page.locator('h1').textContent();
    const isOther = `document.querySelector('h1')?.textContent !== ${JSON.stringify(former)}`;
    const took = page.evaluate<number>(timeToPaint('pointerdown', isOther));
    await page.locator(selector).first().click();
    return took;
  }
  const open = (page: Page) => press(page, 'article img');
  const goBack = (page: Page) => press(page, 'main header button');

  try {
    const ours = await browser.newPage();
    await ours.goto(studio.url);
    await ours.locator('article').first().waitFor();
    const withoutScripts = async () => (await ours.content()).replace(/<script[\s\S]*?<\/script>/g, '');
    const list = await withoutScripts();
    await open(ours);
    const set = await withoutScripts();
    await goBack(ours);

    const bare = await browser.newPage();
    await bare.route(studio.url, (route) => route.fulfill({ contentType: 'text/html', body: list }));
    await bare.goto(studio.url);
    await bare.evaluate(`((views) => {
      const bodies = views.map((view) => new DOMParser().parseFromString(view, 'text/html').body.innerHTML);
      addEventListener('click', () => { document.body.innerHTML = bodies[0]; bodies.reverse(); });
    })(${JSON.stringify([set, list])})`);

    const openOnce = async (page: Page) => {
      const took = await open(page);
      await goBack(page);
      return took;
    };
    const costs = await inTurn(
      15,
      () => openOnce(ours),
      () => openOnce(bare),
    );
    return [{ name: 'Press on a set to the open set', unit: 'ms', ...costs, aim: Math.floor(AT_ONCE_MS / costs.bare) }];
  } finally {
    await browser.close();
    await studio.close();
  }
}
