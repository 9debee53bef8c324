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
