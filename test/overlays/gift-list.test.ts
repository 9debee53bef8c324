import type { Frame, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { SAMPLE_ROULETTE, sampleActions } from '../../practice/overlays/samples.ts';
import { inPage, useOverlays } from './browser.ts';

const overlays = useOverlays();

/** A list of so many rules, three to a page, that turns every 2 s. */
function list(rules: number, settings: object = {}) {
  return {
    settings: { itemsPerRow: 3, rowsPerPage: 1, pageDurationSec: 2, ...settings },
    actions: sampleActions(rules),
  };
}

/** Where the strip of pages stands, which page is on show and how many there are. */
function pages(page: Page) {
  return inPage(
    page,
    `[/-?\\d+(?=%)/.exec(track.style.transform)?.[0],
      [...track.children].findIndex((one) => one.classList.contains('active')),
      track.querySelectorAll('.page:not([data-clone])').length]`,
  );
}

/** The names in the cells of the page on show. */
function names(page: Page) {
  return inPage<string[]>(page, `[...track.querySelectorAll('.active .name')].map((name) => name.textContent)`);
}

function tell(page: Page | Frame, message: object) {
  return page.evaluate(`new Promise((heard) => {
    addEventListener('message', () => heard(), { once: true });
    postMessage(${JSON.stringify(message)});
  })`);
}

test('pages turn in time and slide on from the last to the first', async () => {
  const page = await overlays.open('/overlay', { still: true });
  await inPage(page, 'OverlayCore.render(data)', list(7));
  expect(await pages(page)).toEqual(['0', 0, 3]);
  await page.clock.runFor(4000);
  expect(await pages(page)).toEqual(['-200', 2, 3]);
  await page.clock.runFor(2000);
  expect(await pages(page)).toEqual(['-300', 0, 3]);
  await page.clock.runFor(520);
  expect(await pages(page)).toEqual(['0', 0, 3]);

  // What moves the list while the copy of the first page comes in finds the first page itself.
  await inPage(page, 'OverlayCore.showPage(-1)');
  await inPage(page, 'OverlayCore.showPage(3)');
  await inPage(page, 'OverlayCore.render(data)', list(9));
  expect(await pages(page)).toEqual(['0', 0, 3]);
  await inPage(page, 'OverlayCore.showPage(1)');
  await page.clock.runFor(600);
  expect(await pages(page)).toEqual(['-100', 1, 3]);

  // Fewer pages, and another way to turn them.
  await inPage(page, 'OverlayCore.showPage(2)');
  await inPage(page, 'OverlayCore.render(data)', list(6, { pageTransition: 'fade' }));
  expect(await pages(page)).toEqual([undefined, 0, 2]);
});

test('a picture that could not be loaded comes later, though the list is not drawn again', async () => {
  const page = await overlays.open('/overlay', { still: true });
  let isAway = true;
  await page.route('**/away.svg', (route) =>
    isAway
      ? route.abort()
      : route.fulfill({ contentType: 'image/svg+xml', body: '<svg xmlns="http://www.w3.org/2000/svg"/>' }),
  );
  const { settings, actions } = list(3);
  await inPage(page, 'OverlayCore.render(data)', {
    settings,
    actions: actions.map((row) => ({ ...row, giftImg: '/away.svg' })),
  });
  const pictures = page.locator('.active [src$="/away.svg"]');
  await expect.poll(() => pictures.count()).toBe(0);
  await page.clock.runFor(30_000);
  isAway = false;
  await expect
    .poll(async () => {
      await page.clock.runFor(30_000);
      return pictures.count();
    })
    .toBe(3);
});

test('what is on show already is not drawn again, so that its pages turn', async () => {
  const page = await overlays.open('/overlay', { still: true });
  await inPage(page, 'OverlayCore.render((window.mine = data)), (track.firstChild.isFirst = true)', list(7));
  await page.clock.runFor(1500);
  const giftMultiplier = { factor: 2, untilTs: await page.evaluate(() => Date.now() + 60_000) };
  await inPage(page, 'OverlayCore.render(data)', { ...list(7), giftMultiplier });
  await page.clock.runFor(500);
  expect(await pages(page)).toEqual(['-100', 1, 3]);
  expect(await inPage(page, 'track.firstChild.isFirst')).toBe(true);

  // A host may change its one object.
  await inPage(page, '(mine.actions.length = 5), OverlayCore.render(mine)');
  expect(await pages(page)).toEqual(['-100', 1, 2]);

  await inPage(page, 'OverlayCore.clearDisplay()');
  expect(await inPage(page, '[track.childElementCount, OverlayCore.baseData()]')).toEqual([0, null]);
  await inPage(page, 'OverlayCore.render(mine)');
  expect(await pages(page)).toEqual(['-100', 1, 2]);
});

test('while a roulette spins the list waits, and then shows the newest data in the newest looks', async () => {
  const page = await overlays.open('/overlay', { still: true });
  const spin = () => inPage(page, "document.body.classList.add('roulette-spinning'), OverlayCore.pauseAuto()");
  const land = () => inPage(page, "document.body.classList.remove('roulette-spinning'), OverlayCore.resumeAuto()");
  const settings = { ...list(0).settings, rouletteItems: [SAMPLE_ROULETTE] };
  const base = { ...list(4), settings };
  const first = base.actions.slice(0, 3).map(({ name }) => name);
  await inPage(page, 'OverlayCore.render(data)', base);

  await spin();
  await inPage(page, 'OverlayCore.render(data)', { ...base, actions: base.actions.slice(1) });
  await inPage(page, 'OverlayCore.render(data)', { ...base, actions: base.actions.slice(2) });
  await tell(page, { type: 'plumivo-overlay-settings', settings: { ...settings, itemsPerRow: 1 } });
  await page.clock.runFor(5000);
  expect(await names(page)).toEqual(first);
  await land();
  expect(await names(page)).toEqual([first[2]]);
  expect(await pages(page)).toEqual(['0', 0, 2]);
  await page.clock.runFor(2000);
  expect(await pages(page)).toEqual(['-100', 1, 2]);

  // The board of one roulette, and back to the list.
  await inPage(page, 'OverlayCore.render({ ...OverlayCore.baseData(), __rouletteBoard: 12 })');
  await spin();
  expect(await pages(page)).toEqual(['-100', 1, SAMPLE_ROULETTE.items.length]);
  expect(await inPage(page, "track.querySelector('.cell').dataset.giftName")).toBe('__ri:12:0');
  await land();
  expect(await pages(page)).toEqual(['-100', 1, 2]);
});

test('the list holds what the streamer wants in it', async () => {
  const page = await overlays.open('/overlay', { still: true });
  const [rose, heart, ice] = sampleActions(3);
  const actions = [rose, { ...heart, listHidden: true }, { ...ice, giftName: rose?.giftName }];
  const always = { ...SAMPLE_ROULETTE, display: 'always' };
  const draw = (settings: object) =>
    inPage(page, 'OverlayCore.render(data)', { settings: { itemsPerRow: 9, ...settings }, actions });
  await draw({ rouletteItems: [SAMPLE_ROULETTE] });
  expect(await names(page)).toEqual([rose?.name, ice?.name]);
  await draw({ rouletteItems: [always], hideRepeats: true });
  expect(await names(page)).toEqual([rose?.name, ...always.items.map(({ name }) => name)]);
  // An item without a picture would else be blank.
  await draw({ rouletteItems: [always], showFunctionName: false });
  expect(await names(page)).toEqual(['セーフ']);

  await inPage(page, 'OverlayCore.render(data)', { actions: [] });
  expect(await inPage(page, '[empty.offsetHeight > 0, fit.style.width]')).toEqual([true, '']);
});

test('a page that polls draws what has changed, and a preview reads the data when rules have changed', async () => {
  // Until the page's clock stands it runs, and no page may turn.
  const slow = (rules: number) => list(rules, { pageDurationSec: 60 });
  let answer: object | null = slow(7);
  const asked: string[] = [];
  const page = await overlays.open('/overlay?poll=1&setId=12&profileId=34', {
    still: true,
    before: (page) =>
      page.route('**/api/overlay/data*', async (route) => {
        asked.push(new URL(route.request().url()).search);
        await route.fulfill(answer ? { json: answer } : { status: 404 });
      }),
  });
  await expect.poll(() => pages(page)).toEqual(['0', 0, 3]);
  expect(asked[0]).toMatch(/^\?profileId=34&setId=12&_t=\d+$/);
  const polled = async (next: object | null) => {
    answer = next;
    await tell(page, { type: 'plumivo-overlay-refresh' });
    await page.evaluate('new Promise((done) => fetch("/api/overlay/data").then(done, done)).then(() => {})');
  };

  await inPage(page, '(track.firstChild.isFirst = true)');
  await polled({ ...slow(7), metrics: { 'tiktok.likes': 1 } });
  await polled(null);
  expect(await inPage(page, 'track.firstChild.isFirst')).toBe(true);
  await polled(slow(5));
  await expect.poll(() => pages(page)).toEqual(['0', 0, 2]);
});
