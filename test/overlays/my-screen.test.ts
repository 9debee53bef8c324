import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { inPage, useOverlays } from './browser.ts';

const overlays = useOverlays();

const smartbar = { kind: 'smartbar', x: 0, y: 10, w: 100, h: 30, z: 1 };
const rankGift = { kind: 'rankGift', x: 50, y: 20, w: 40, h: 10, z: 2 };

/** As the streamer's picture has them: left, top, width, height and whether a frame was there at the last look. */
const frames = (page: Page) =>
  inPage<Record<string, unknown[]>>(
    page,
    `Object.fromEntries([...document.querySelectorAll('iframe')].map((frame) => {
      const { x, y, width, height } = frame.getBoundingClientRect();
      const was = frame.wasThere;
      frame.wasThere = true;
      return [frame.title, [x, y, width, height].map(Math.round).concat(was ?? false)];
    }))`,
  );

test('my screen shows each part where it was put, and only what has changed is touched', async () => {
  let answer: object = {
    json: { myScreens: [{}, { aspect: '9:16', items: [smartbar, rankGift] }], myScreenActive: 1 },
  };
  const page = await overlays.open('/overlay?view=my', {
    width: 540,
    height: 960,
    still: true,
    before: (page) => page.route('**/api/overlay/my-screens', (route) => route.fulfill(answer)),
  });
  const shown = async (json: object) => {
    answer = json;
    await page.clock.runFor(5000);
    return frames(page);
  };
  // The bar is 150 pixels high for 1920 of its width.
  await expect.poll(async () => (await frames(page)).スマートバー?.slice(0, 4)).toEqual([0, 96, 540, 42]);
  const ranking = (await frames(page)).ギフトランキング ?? [];
  expect(ranking.slice(0, 3)).toEqual([270, 192, 216]);
  expect(ranking[3]).toBeGreaterThan(200);

  const gift = { kind: 'gift', x: 0, y: 60, w: 100, h: 20 };
  const items = [{ ...smartbar, y: 50 }, { ...rankGift, hidden: true }, gift, { kind: 'newer' }];
  await shown({ json: { myScreens: [{ aspect: '16:9', items }], myScreenActive: 0 } });
  await expect.poll(async () => Object.keys(await frames(page))).toEqual(['スマートバー', 'ギフト一覧']);
  expect((await frames(page)).スマートバー).toEqual([0, 152, 540, 42, true]);

  for (const json of [{ status: 503 }, { body: '<p>' }, { json: {} }, { json: { myScreens: [], myScreenActive: 0 } }]) {
    expect(Object.keys(await shown(json))).toHaveLength(2);
  }
});

test('what is to be seen in a frame is found, whatever it is drawn with', async () => {
  const page = await overlays.open('/overlay?view=my', {
    before: (page) => page.route('**/api/overlay/my-screens', (route) => route.abort()),
  });
  const measured = (body: string, paint = '') =>
    page.evaluate(`(async () => {
      const frame = document.createElement('iframe');
      Object.assign(frame.style, { width: '400px', height: '200px', border: 0 });
      frame.srcdoc = ${JSON.stringify(`<body style="margin: 0">${body}`)};
      await new Promise((resolve) => { frame.onload = resolve; document.body.append(frame); });
      const canvas = frame.contentDocument.querySelector('canvas')?.getContext('2d');
      ${paint};
      const { x, y, w, h } = MyScreenCore.measureContent(frame) ?? {};
      return [x, y, w, h].map((share) => Math.round(share * 100) / 100);
    })()`);
  const at = (style: string, inside = '') => `<div style="position: absolute; ${style}">${inside}</div>`;
  const red = 'background: red; left: 40px; top: 20px; width: 100px; height: 50px';
  const gone = ['display: none', 'opacity: 0', 'visibility: hidden'].map((how) =>
    at(`inset: 0; background: red; ${how}`),
  );
  expect(await measured(at(red) + gone.join('') + at('inset: 0', ' '))).toEqual([0.1, 0.1, 0.25, 0.25]);
  expect(await measured(at('left: 300px; top: -50px; width: 300px; height: 100px; border: 1px solid'))).toEqual([
    0.75, 0, 0.25, 0.26,
  ]);

  const NOTHING = Array(4).fill(Number.NaN);
  const canvas = '<canvas width="400" height="200" style="display: block"></canvas>';
  expect(await measured(canvas)).toEqual(NOTHING);
  expect(await measured(canvas, 'canvas.fillRect(200, 100, 100, 100)')).toEqual([0.5, 0.5, 0.25, 0.5]);
  expect(await measured(canvas + at(red), 'canvas.fillRect(200, 100, 100, 100)')).toEqual([0.1, 0.1, 0.25, 0.25]);
  expect(await measured('', 'frame.style.display = "none"')).toEqual(NOTHING);
});
