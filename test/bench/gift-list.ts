import { type Browser, chromium, type Page } from 'playwright-core';
import { sampleActions } from '../../practice/overlays/samples.ts';
import { startOverlayPractice } from '../../practice/overlays.ts';
import { findBrowser } from '../../src/common/browser.ts';
import { type Figure, inTurn } from './figure.ts';

const SLOWED = 4;
const PUSHES_A_SECOND = 4;
const PART_MS = 20_000;

/** In the page: how long the page works on something, until it is painted. */
const PAINTED = `window.painted = (work) => new Promise((done) => requestAnimationFrame(() => {
  const began = performance.now();
  work();
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => done(performance.now() - began);
  port2.postMessage(0);
}))`;

/** The gift list in a browser on a slow machine, beside a page that has the same markup and none of our scripts. */
export async function measureGiftList(): Promise<Figure[]> {
  const practice = await startOverlayPractice();
  const executablePath = findBrowser();
  const browser = await chromium.launch({ ...(executablePath && { executablePath }) });

  async function open(html?: string): Promise<Page> {
    // A window of its own has a process of its own.
    const page = await (await browser.newContext({ viewport: { width: 1920, height: 1080 } })).newPage();
    if (html) await page.route('**/overlay', (route) => route.fulfill({ contentType: 'text/html', body: html }));
    await page.goto(`${practice.url}/overlay`);
    await page.waitForLoadState('networkidle');
    await page.evaluate(PAINTED);
    const devtools = await page.context().newCDPSession(page);
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
    return page;
  }

  try {
    practice.set({ rows: 81, pageDurationSec: 2, giftFeedEnabled: true });
    const ours = await open();
    const bare = await open((await ours.content()).replace(/<script[\s\S]*?<\/script>/g, ''));
    return [await frames(browser, practice, ours, bare), await gifts(practice, ours, bare), await fullDraw(ours, bare)];
  } finally {
    await browser.close();
    await practice.close();
  }
}

type Practice = Awaited<ReturnType<typeof startOverlayPractice>>;

/** A minute each, in three parts. The pages change every 2 s. */
async function frames(browser: Browser, practice: Practice, ours: Page, bare: Page): Promise<Figure> {
  /** How many of the frames that had something to show came in time. */
  async function inTime(page: Page) {
    await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline.frame'] });
    await page.waitForTimeout(PART_MS);
    const trace: { traceEvents: { name: string }[] } = JSON.parse(String(await browser.stopTracing()));
    const count = (wanted: string) => trace.traceEvents.filter(({ name }) => name === wanted).length;
    const shown = count('DrawFrame');
    return (100 * shown) / (shown + count('DroppedFrame'));
  }
  const costs = await inTurn(
    3,
    async () => {
      await ours.evaluate('OverlayCore.resumeAuto()');
      const pushing = setInterval(practice.act.push, 1000 / PUSHES_A_SECOND);
      const percent = await inTime(ours);
      clearInterval(pushing);
      await ours.evaluate('OverlayCore.pauseAuto()');
      return percent;
    },
    async () => {
      await bare.evaluate(`{
        let page = 0;
        window.turning = setInterval(() => {
          page = (page + 1) % 3;
          track.style.transform = 'translate3d(-' + page * 100 + '%, 0, 0)';
        }, 2000);
      }`);
      const percent = await inTime(bare);
      await bare.evaluate('clearInterval(turning)');
      return percent;
    },
  );
  return { name: 'Gift list, frames in time with 4 pushes a second', unit: '%', ...costs, aim: 1 };
}

/** From the server's message to the band on the page. */
async function gifts(practice: Practice, ours: Page, bare: Page): Promise<Figure> {
  const arrival = async (page: Page) => {
    const seen = page.evaluate<number>(`new Promise((done) => {
      const observer = new MutationObserver(() => {
        observer.disconnect();
        painted(() => {}).then(() => done(performance.timeOrigin + performance.now()));
      });
      observer.observe(document.getElementById('qvr-gf'), { childList: true, subtree: true, characterData: true });
    })`);
    // It must be watching first.
    await page.evaluate('0');
    const sentAt = performance.timeOrigin + performance.now();
    practice.act.gift();
    return (await seen) - sentAt;
  };
  await ours.evaluate(`OverlayCore.gift({ giftName: ${JSON.stringify(sampleActions(1)[0]?.giftName)} })`);
  const layer = await ours.evaluate("document.getElementById('qvr-gf').outerHTML");
  await bare.addScriptTag({ url: '/socket.io/socket.io.js' });
  await bare.evaluate(`{
    document.body.insertAdjacentHTML('beforeend', ${JSON.stringify(layer)});
    const layer = document.getElementById('qvr-gf');
    const band = layer.innerHTML;
    new Promise((done) => io({ query: { overlay: 1 } }).on('connect', done).on('overlay:gift', () => { layer.innerHTML = band; }));
  }`);
  const costs = await inTurn(
    20,
    () => arrival(ours),
    () => arrival(bare),
  );
  return { name: 'Gift list, gift to the page', unit: 'ms', ...costs, aim: 2 };
}

/** Each drawing has other names in it than the one before. */
async function fullDraw(ours: Page, bare: Page): Promise<Figure> {
  const lists = ['a', 'b'].map((mark) => ({
    settings: { itemsPerRow: 10, rowsPerPage: 10 },
    actions: sampleActions(100).map((row) => ({ ...row, name: `${row.name}${mark}` })),
  }));
  let turn = 0;
  const draw = () => ours.evaluate<number>(`painted(() => OverlayCore.render(${JSON.stringify(lists[turn++ % 2])}))`);
  const markups: string[] = [];
  for (const _ of lists) {
    await draw();
    markups.push(await ours.evaluate('track.innerHTML'));
  }
  const costs = await inTurn(20, draw, () =>
    bare.evaluate<number>(`painted(() => { track.innerHTML = ${JSON.stringify(markups[turn % 2])}; })`),
  );
  return { name: 'Gift list, full draw of 100 cells', unit: 'ms', ...costs, aim: 2 };
}
