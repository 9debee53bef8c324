import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { sampleActions } from '../../practice/overlays/samples.ts';
import { inPage, useOverlays } from './browser.ts';

const overlays = useOverlays();

/** The list in a frame, as the editor has it. `told` is what it has said since the last time. */
async function openFramed(size: { width: number; height: number }, before?: (page: Page) => Promise<unknown>) {
  const page = await overlays.open('/stage?show=gift-list', {
    ...size,
    still: true,
    async before(page) {
      await page.addInitScript(`
        const told = [];
        addEventListener('message', ({ data }) => (data === 'end' ? heardAll(told.splice(0)) : told.push(data)));
      `);
      await before?.(page);
    },
  });
  const run = (expression: string, data?: unknown) =>
    page.frames()[1]?.evaluate(`((data) => (${expression}))(${JSON.stringify(data)})`);
  const told = () =>
    inPage<{ type: string }[]>(page, "new Promise((done) => { window.heardAll = done; postMessage('end'); })");
  return { page, run, told };
}

test('settings reach the style sheet within their limits', async () => {
  const outlined = { textOutlineEnabled: true };
  const cases: [settings: object | null, looks: object][] = [
    [
      null,
      {
        'data-layout': 'overlap',
        'data-arrange': 'list',
        '--item-width': '150px',
        '--font-size': '14.4px',
        '--gift-border': '#2563eb',
        '--name-color': '#ffffff',
        '--name-shadow': 'none',
        '--gift-img-outline': 'none',
      },
    ],
    [{ nameOffsetY: -50 }, { 'data-name-top': '0', '--name-offset': '-50px' }],
    [{ nameOffsetY: -51 }, { 'data-name-top': '1', '--name-offset': '49px' }],
    [{ nameOffsetY: 80 }, { 'data-name-top': '0', '--name-offset': '50px' }],
    [
      { cellBgOpacity: 'abc', sideGap: 99 },
      { '--cell-bg-opacity': '0', '--side-gap': '60px' },
    ],
    [{ giftImgBorderEnabled: true, giftImgBorderWidth: 0 }, { '--gift-img-outline': 'none' }],
    [{ giftImgBorderEnabled: true }, { '--gift-img-outline': 'url(#gift-img-outline-filter)' }],
    [{ colorTheme: 'dark' }, { 'data-qvt': 'dark', '--gift-border': 'var(--qvt-frame)' }],
    [{ colorTheme: 'dark', giftBorderEnabled: false }, { '--gift-border': 'transparent' }],
    [{ colorTheme: 'standard' }, { 'data-qvt': null }],
    // One shadow in each of 8 or 16 directions.
    [outlined, { '--name-shadow': expect.stringMatching(/^2.00px 0.00px 0 #000000(, [^,]+){7}$/) }],
    [
      { ...outlined, textOutlineWidth: 2.5 },
      { '--name-shadow': expect.stringMatching(/^2.50px 0.00px(.+, ){15}[^,]+$/) },
    ],
  ];
  const page = await overlays.open('/overlay', { still: true });
  const looks = await inPage(
    page,
    `data.map(([settings, looks]) => {
      OverlayCore.applySettings(settings);
      const { body } = document;
      const shown = (name) => (name.startsWith('--') ? body.style.getPropertyValue(name) : body.getAttribute(name));
      return Object.fromEntries(Object.keys(looks).map((name) => [name, shown(name)]));
    })`,
    cases,
  );
  expect(looks).toEqual(cases.map(([, looks]) => looks));
});

test('a cell is as high as the streamer has set it, whatever stands in it', async () => {
  const page = await overlays.open('/overlay', { still: true });
  const [rose, heart] = sampleActions(2);
  const actions = [rose, { ...heart, name: 'とても長い名前は二行になる。'.repeat(3) }];
  for (const settings of [{}, { showFunctionName: false }, { cellLayout: 'side' }, { nameOffsetY: -100 }]) {
    await inPage(page, 'OverlayCore.render(data)', { settings: { itemHeight: 90, ...settings }, actions });
    const heights = "[...document.querySelectorAll('.cell')].map((cell) => cell.offsetHeight)";
    expect(await inPage(page, heights), JSON.stringify(settings)).toEqual([90, 90]);
  }
  // The second line of a name covers no picture.
  await inPage(page, 'OverlayCore.render(data)', { actions });
  const bottomAndTop = `['.gift-img', '.name'].map((part) => document.querySelectorAll(part)[1].getBoundingClientRect())`;
  expect(await inPage(page, `((boxes) => boxes[0].bottom - boxes[1].top)(${bottomAndTop})`)).toBeLessThan(2);
});

/** One rule with the first letter, one with the first two, and so on. */
function growingNames(name: string) {
  const [rose] = sampleActions(1);
  return Array.from(name, (_, index) => ({ ...rose, name: name.slice(0, index + 1) }));
}

test('a name breaks only where a second line has room, also when an engine draws wider letters', async () => {
  const page = await overlays.open('/overlay', { still: true });
  const actions = growingNames('ゾンビが空から降ってくるよ逃げて');
  await inPage(page, 'OverlayCore.render(data)', {
    settings: { expandLastItem: false, actionImageEnabled: false },
    actions,
  });
  const covered = () =>
    inPage(
      page,
      `[...document.querySelectorAll('.page:not([data-clone]) .cell')]
        .filter((cell) => {
          const [picture, name] = ['.gift-img', '.name'].map((part) => cell.querySelector(part).getBoundingClientRect());
          return picture.bottom - name.top > 2;
        })
        .map((cell) => cell.textContent)`,
    );
  expect(await covered()).toEqual([]);
  // Some round the width of each letter to whole pixels.
  await page.addStyleTag({ content: '.name { letter-spacing: 0.45px }' });
  expect(await covered()).toEqual([]);
});

test('round corners cut no name off', async () => {
  const page = await overlays.open('/overlay', { still: true });
  const actions = growingNames('ニワトリが空から降ってくる');
  await inPage(page, 'OverlayCore.render(data)', {
    settings: { expandLastItem: false, itemBorderRadius: 30 },
    actions,
  });
  // Where the foot of the last line's first letter stands, in the settings' pixels, and how far the corner reaches there.
  const cut = await inPage(
    page,
    `[...document.querySelectorAll('.page:not([data-clone]) .cell')].filter((cell) => {
      const box = cell.getBoundingClientRect();
      const range = document.createRange();
      range.selectNodeContents(cell.querySelector('.name'));
      const line = [...range.getClientRects()].at(-1);
      const scale = 150 / box.width;
      const up = (box.bottom - line.bottom + line.height * 0.2) * scale;
      const corner = 30 - Math.sqrt(30 ** 2 - (30 - Math.min(30, up)) ** 2);
      return (line.left - box.left) * scale < corner;
    }).map((cell) => cell.textContent)`,
  );
  expect(cut).toEqual([]);
});

test('a name in Arabic ends on its left, with its last sign', async () => {
  const page = await overlays.open('/overlay', { still: true });
  const [rose] = sampleActions(1);
  await inPage(page, 'OverlayCore.render(data)', { actions: [{ ...rose, name: 'زومبي!' }] });
  const leftOf = (index: number) =>
    inPage<number>(
      page,
      `((range, text) => {
        range.setStart(text, ${index});
        range.setEnd(text, ${index + 1});
        return range.getBoundingClientRect().left;
      })(document.createRange(), document.querySelector('.name').firstChild)`,
    );
  expect(await leftOf(5)).toBeLessThan(await leftOf(0));
});

test('a background runs on while the list is drawn anew', async () => {
  const page = await overlays.open('/overlay', { still: true });
  const show = (settings: object) => inPage(page, 'OverlayCore.applySettings(data)', { bgEnabled: true, ...settings });
  await show({ bgUrl: '/art/x.svg', bgOpacity: 5 });
  await inPage(page, '(bg.firstChild.isFirst = true)');
  await show({ bgUrl: '/art/x.svg', bgFit: 'contain' });
  expect(await inPage(page, '[bg.firstChild.isFirst, bg.style.opacity]')).toEqual([true, '1']);
  await show({ bgUrl: '/art/x.svg', bgType: 'video' });
  expect(await inPage(page, '[bg.firstChild.tagName, bg.firstChild.muted]')).toEqual(['VIDEO', true]);
  await show({ bgEnabled: false });
  expect(await inPage(page, '[bg.childElementCount, bg.offsetHeight]')).toEqual([0, 0]);
});

test.each(['image', 'video'])('a background %s that could not be loaded is asked for again', async (bgType) => {
  let asked = 0;
  const page = await overlays.open('/overlay', {
    still: true,
    before: (page) =>
      page.route('**/away/*', (route) => {
        asked += 1;
        return route.abort();
      }),
  });
  await inPage(page, 'OverlayCore.applySettings(data)', { bgEnabled: true, bgUrl: '/away/x', bgType });
  await expect
    .poll(async () => {
      await page.clock.runFor(30_000);
      return asked;
    })
    .toBeGreaterThan(2);
});

test('a framing page learns the shape, the page on show, and when late pictures have come', async () => {
  let sendPictures = () => {};
  const pictures = new Promise<void>((resolve) => {
    sendPictures = resolve;
  });
  const { page, run, told } = await openFramed({ width: 900, height: 600 }, (page) =>
    page.route('**/late/*', async (route) => {
      await pictures;
      await route.fulfill({ contentType: 'image/svg+xml', body: '<svg xmlns="http://www.w3.org/2000/svg"/>' });
    }),
  );
  await told();

  // Three rows, then one: hidden pages count as they lie.
  const settings = { itemsPerRow: 2, rowsPerPage: 3, itemWidth: 300, itemGap: 0, pageTransition: 'fade' };
  const actions = sampleActions(8).map((row, index) => ({ ...row, giftImg: `/late/${index}` }));
  await run('OverlayCore.render(data)', { settings, actions });
  const height = Number(await run('fit.dataset.maxHeight'));
  const rowHeight = Number(await run("track.querySelector('.grid').offsetHeight"));
  expect(height).toBe(3 * rowHeight);
  expect(await run('fit.getBoundingClientRect().width')).toBeCloseTo(900);
  await run('OverlayCore.showPage(1)');
  expect(await run('pages.offsetHeight')).toBe(rowHeight);
  expect(await told()).toEqual([
    { type: 'plumivo-natural-size', w: 600, h: height },
    { type: 'plumivo-overlay-page', current: 1, total: 2 },
    { type: 'plumivo-overlay-page', current: 2, total: 2 },
  ]);

  sendPictures();
  await expect.poll(told).toContainEqual({ type: 'plumivo-overlay-remeasure' });

  // In another tab of the editor the frame has no size, and the list drawn there no height.
  const show = (display: string) => inPage(page, `(document.querySelector('iframe').style.display = '${display}')`);
  await show('none');
  await run('OverlayCore.render(data)', { settings, actions: sampleActions(4) });
  await show('block');
  await page.clock.runFor(500);
  await expect.poll(told).toContainEqual({ type: 'plumivo-natural-size', w: 600, h: 2 * rowHeight });
  expect(await run('pages.offsetHeight')).toBe(2 * rowHeight);
  await page.close();
});

test('flags have pages, tabs and colours of their own', async () => {
  const page = await overlays.open('/overlay', { still: true });
  const flag = (flagId: number, flagName: string, flagColor: string, flagSort: number | null) => ({
    flagId,
    flagName,
    flagColor,
    flagSort,
  });
  const [a, b, c] = [flag(1, 'A', '#112233', 2), flag(2, 'B', 'red;position:fixed', 1), flag(3, 'C', '#ffd83d', null)];
  const actions = [a, a, {}, c, b, a, a].map((flag, index) => ({ name: `${index}`, triggerType: 'custom', ...flag }));
  const settings = {
    layout: 'flag-rotation',
    itemsPerRow: 3,
    rowsPerPage: 1,
    flagFrameColor: true,
    flagProgress: true,
  };
  await inPage(page, 'OverlayCore.render(data)', { settings, actions });

  const shown = () =>
    inPage(
      page,
      "[[...document.querySelectorAll('.flagtab')].map((tab) => tab.textContent + (tab.classList.contains('active') ? '*' : '')).join(' '), [...flagprogress.children].findIndex((one) => one.matches('.seg-on'))]",
    );
  expect(await shown()).toEqual(['B* A C 未分類', 0]);
  await inPage(page, 'OverlayCore.showPage(2)');
  expect(await shown()).toEqual(['B A (2/2)* C 未分類', 2]);
  const ink = () => inPage(page, "getComputedStyle(document.querySelector('.flagtab.active')).color");
  expect(await ink()).toBe('rgb(255, 255, 255)');
  // White on yellow can't be read.
  await inPage(page, 'OverlayCore.showPage(3)');
  expect(await ink()).toBe('rgb(17, 17, 17)');
  expect(await inPage(page, "[...track.children].map((one) => one.style.getPropertyValue('--flag-frame'))")).toEqual([
    ...['', '#112233', '#112233', '#ffd83d', ''],
    // The copy of the first page.
    '',
  ]);
});

test('two columns fit into every page, and leave no trace in the list', async () => {
  const { page, run, told } = await openFramed({ width: 1080, height: 1920 });
  await told();
  const settings = { layout: 'split-lr', splitScale: 180, splitWidth: 140 };
  const columns = () =>
    run("[...document.querySelectorAll('.lr-side')].map((side) => side.querySelectorAll('.cell').length)");
  await run('OverlayCore.render(data)', { settings, actions: sampleActions(30) });
  const [left, right] = (await run(
    "[...document.querySelectorAll('.lr-side')].map((side) => side.getBoundingClientRect()).map(({ top, bottom, left, right }) => ({ top, bottom, left, right }))",
  )) as { top: number; bottom: number; left: number; right: number }[];
  expect(left?.top).toBeGreaterThanOrEqual(0);
  expect(left?.bottom).toBeLessThanOrEqual(1920);
  expect(left?.right).toBeLessThan(right?.left ?? 0);
  expect(await told()).toContainEqual({ type: 'plumivo-natural-size', w: 1080, h: 1920 });

  const flags = [1, 1, 1, 1, 2, 3, 3, null, null].map((flagId, index) => ({
    name: `${index}`,
    flagId,
    flagSort: flagId,
  }));
  await run('OverlayCore.render(data)', { settings, actions: flags });
  expect(await columns()).toEqual([6, 3]);
  await run('OverlayCore.render(data)', {
    settings,
    actions: sampleActions(5).map((row) => ({ ...row, flagId: null })),
  });
  expect(await columns()).toEqual([3, 2]);

  await run('OverlayCore.render(data)', { settings: {}, actions: sampleActions(5) });
  expect(await run('[fit.style.height, track.style.transform]')).toEqual(['', 'translate3d(0%, 0px, 0px)']);
  await page.close();
});
