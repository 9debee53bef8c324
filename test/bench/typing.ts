import type { Page } from 'playwright-core';
import { command, rulesOf } from '../../practice/site/data/first-evening.ts';
import { startStudio } from '../editor/studio.ts';
import { editorBrowser } from './editor-browser.ts';
import { type Figure, inTurn } from './figure.ts';

const RULES = 300;
const STEPS = 30;
/** Two frames of the screen: nobody sees that. */
const AIM_MS = 33;

/** In the page: from the next key until what it changed is painted. */
const HEAR_KEY = `void (keyTook = new Promise((done) => addEventListener('keydown', ({ timeStamp }) => {
  requestAnimationFrame(() => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => done(performance.now() - timeStamp);
    port2.postMessage(0);
  });
}, { capture: true, once: true })))`;

/** A key in a long rule of a large set, beside the same page without anything behind its fields. */
export async function measureTyping(): Promise<Figure[]> {
  const studio = await startStudio();
  const browser = await editorBrowser(studio);
  const typeKey = async (page: Page) => {
    await page.evaluate(HEAR_KEY);
    await page.keyboard.press('a');
    return page.evaluate<number>('keyTook');
  };

  try {
    const { data } = studio.site;
    data.save('sets', { id: 900, name: 'bench', updated_at: '2030-01-01 00:00:00' });
    const rules = rulesOf(data, 900);
    const steps = Array.from({ length: STEPS }, (_, place) =>
      command(`say ${place}`, { repeat: 3, stepIntervalMs: 500 }),
    );
    for (let rule = 0; rule < RULES; rule++) rules.gift('Rose', `rule ${rule}`, 1, steps);

    const ours = await browser.newPage();
    await ours.goto(studio.url);
    await ours.locator('article').filter({ hasText: 'bench' }).locator('img, svg').first().click();
    await ours.getByRole('button', { name: 'rule 7', exact: true }).click();
    const field = '.step-code input';
    await ours.locator(field).nth(3).focus();

    const bare = await browser.newPage();
    const body = (await ours.content()).replace(/<script[\s\S]*?<\/script>|<iframe[\s\S]*?<\/iframe>/g, '');
    await bare.route(studio.url, (route) => route.fulfill({ contentType: 'text/html', body }));
    await bare.goto(studio.url);
    await bare.evaluate(`((dialog) => { dialog.close(); dialog.showModal(); })(document.querySelector('dialog'))`);
    await bare.locator(field).nth(3).focus();

    const costs = await inTurn(
      40,
      () => typeKey(ours),
      () => typeKey(bare),
    );
    const name = `Key in a rule of ${STEPS} steps, one of ${RULES} rules, to the screen`;
    return [{ name, unit: 'ms', ...costs, aim: Math.max(2, Math.floor(AIM_MS / costs.bare)) }];
  } finally {
    await browser.close();
    await studio.close();
  }
}
