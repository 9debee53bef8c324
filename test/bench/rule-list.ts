import type { StreamerData } from '../../practice/site/data/streamer-data.ts';
import { hands, startStudio } from '../editor/studio.ts';
import { editorBrowser } from './editor-browser.ts';
import { type Figure, inTurn } from './figure.ts';
import { timeToPaint } from './paint.ts';

const RULES = 300;

const LARGE = '耐久！ドラゴンを倒すまで終われない';
const OTHER = '雑談のときの荒ぶるニワトリ';

/** Lets the page hear when the rules of a set have come. */
const TELL_RULES = `const ask = window.fetch;
window.fetch = async (path, options) => {
  const response = await ask(path, options);
  if (!String(path).startsWith('/api/web/actions?')) return response;
  const text = await response.text();
  dispatchEvent(new Event('rules'));
  return new Response(text, response);
}`;
const SWITCH = "document.querySelector('.rule [role=switch]')";

/** A set with hundreds of rules, beside the same cards as mere markup. */
export async function measureRuleList(): Promise<Figure[]> {
  const studio = await startStudio();
  fillSet(studio.site.data);
  const browser = await editorBrowser(studio);

  try {
    const ours = await browser.newPage();
    await ours.addInitScript(TELL_RULES);
    await ours.goto(studio.url);
    const editor = hands(ours);
    const openOther = async () => {
      await editor.goBack();
      await editor.openSet(OTHER);
      await editor.goBack();
    };
    const open = async () => {
      const took = ours.evaluate<number>(timeToPaint('rules', "document.querySelector('.rule-name')"));
      await editor.openSet(LARGE);
      const result = await took;
      await ours
        .locator('.rule-name')
        .nth(RULES - 1)
        .waitFor();
      return result;
    };
    await open();
    const cards = await ours.evaluate("document.querySelector('.rules').outerHTML");

    const bare = await browser.newPage();
    await bare.route(studio.url, (route) =>
      route.fulfill({ contentType: 'text/html', body: '<link rel="stylesheet" href="/editor/studio.css"><body>' }),
    );
    await bare.goto(studio.url);
    const openBare = async () => {
      const took = bare.evaluate<number>(timeToPaint('rules', "document.querySelector('.rule-name')"));
      await bare.evaluate(`dispatchEvent(new Event('rules')); document.body.innerHTML = ${JSON.stringify(cards)};`);
      return took;
    };

    const opening = await inTurn(
      9,
      async () => {
        await openOther();
        return open();
      },
      async () => {
        await bare.evaluate('document.body.replaceChildren()');
        return openBare();
      },
    );

    await bare.evaluate(
      `addEventListener('click', () => { ${SWITCH}.ariaChecked = ${SWITCH}.ariaChecked !== 'true'; })`,
    );
    const press = async (page: typeof ours) => {
      const isOn = await page.evaluate(`${SWITCH}.ariaChecked`);
      const took = page.evaluate<number>(timeToPaint('pointerdown', `${SWITCH}.ariaChecked !== '${isOn}'`));
      await page.getByRole('switch').first().click();
      return took;
    };
    const switching = await inTurn(
      15,
      () => press(ours),
      () => press(bare),
    );
    return [
      { name: `${RULES} rules from their data to the cards in sight`, unit: 'ms', ...opening, aim: 2 },
      { name: `Switch of one of ${RULES} rules`, unit: 'ms', ...switching, aim: 2 },
    ];
  } finally {
    await browser.close();
    await studio.close();
  }
}

function fillSet(data: StreamerData) {
  const set = data.rows('sets').find(({ name }) => name === LARGE)?.id;
  const rules = data.rows('actions').filter(({ set_id }) => set_id === set);
  for (let place = rules.length; place < RULES; place++) {
    data.save('actions', { ...rules[place % rules.length], id: data.newId('actions'), sort_order: place + 1 });
  }
}
