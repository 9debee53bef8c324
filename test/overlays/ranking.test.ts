import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { inPage, useOverlays } from './browser.ts';

const overlays = useOverlays();

/** A ranking without the viewers that its page brings. */
async function ranking(address = '') {
  const page = await overlays.open(`/overlay?view=ranking${address}`, { still: true });
  await inPage(page, 'RankingCore.clearDisplay()');
  return page;
}
const draw = (page: Page, settings: object, viewerStats?: unknown) =>
  inPage(page, 'void RankingCore.render(data)', { settings: { rankLayout: 'list', ...settings }, viewerStats });
const texts = (page: Page, selector: string) =>
  inPage<string[]>(page, `[...document.querySelectorAll(data)].map((element) => element.textContent.trim())`, selector);

const viewer = (nickname: string, giftTotal: number, more = {}) => ({
  viewerId: nickname,
  nickname,
  giftTotal,
  ...more,
});

test('each layout shows its ranks, filled or empty', async () => {
  const page = await ranking();
  const shown = async (rankLayout: string, rankCount: number, more = {}) => {
    await draw(page, { rankLayout, rankCount, ...more }, [viewer('ゆうき', 12_345), viewer('<i>$&</i>', 5)]);
    return inPage(
      page,
      `[...document.querySelectorAll('.pcard, .row')].map((place) => [
        place.className.match(/pcard|rank-\\w+|placeholder/g).join(' '),
        ...[...place.querySelectorAll('.crown, .rankno, .name')].map((part) => part.textContent || part.getAttribute('class')),
      ].join(' '))`,
    );
  };
  expect(await shown('list', 4)).toEqual([
    'rank-1 1 ゆうき',
    'rank-2 2 <i>$&</i>',
    'rank-3 placeholder 3 name',
    'rank-other placeholder 4 name',
  ]);
  expect(await shown('podium', 5)).toEqual([
    'pcard rank-2 2位 <i>$&</i>',
    'pcard rank-1 crown 1位 ゆうき',
    'pcard rank-3 placeholder 3位 name',
    'rank-other placeholder 4 name',
    'rank-other placeholder 5 name',
  ]);
  expect(await shown('podium', 2)).toHaveLength(2);
  expect(await shown('tier', 4, { rankShowNumber: false })).toEqual([
    'rank-1 crown ゆうき',
    'rank-2 crown <i>$&</i>',
    'rank-3 placeholder crown name',
    'rank-other placeholder name',
  ]);
  expect(await texts(page, '.coin')).toEqual(['$ 12,345', '$ 5', '$ 0', '$ 0']);
});

test('the address gives the look, and settings change it one by one, each within its limits', async () => {
  // A host that brings no settings of its own.
  const page = await overlays.open(
    '/bare?view=ranking&limit=0&borderW=0&rankWidth=9999&layout=slim&title=A&rowColor=ff0000&rowOpacity=.5',
    { still: true, before: (page) => page.addInitScript('window.io = () => ({ on() { return this; } })') },
  );
  const look = () =>
    inPage(
      page,
      `[wrap.className, wrap.style.width, ...['--avatar-bw', '--row-bg'].map((name) => wrap.style.getPropertyValue(name)), title.innerText, list.children.length].join(' / ')`,
    );
  expect(await look()).toBe('lay-slim th-standard m-gift tx-def / 480px / 0px / rgba(255, 0, 0, 0.5) / 🏆 A / 10');

  await draw(page, { rankLayout: 'none', rankCount: 12.7, rankWidth: '300', rankTitle: null, rankRowColor: 'red' });
  expect(await look()).toBe('lay-slim th-standard m-gift tx-def / 480px / 0px / rgba(58, 58, 58, 0.5) / 🏆 A / 12');

  await draw(page, { rankEnabled: false, rankTextColor: '#fefefe', rankTheme: 'neon', rankRowOpacity: 2 });
  expect(await look()).toBe('lay-list th-neon m-gift / 480px / 0px / rgba(58, 58, 58, 1) /  / 0');
  expect(await inPage(page, 'wrap.dataset.qvt')).toBe('neon');

  await draw(page, { rankLayout: 'tier', rankCount: 1 });
  expect(await look()).toBe('lay-tier th-neon m-gift /  / 0px / rgba(58, 58, 58, 1) / 🏆 A / 1');
  expect(await inPage(page, 'list.offsetWidth')).toBe(160);
});

test('a new total counts up and glows once, and nothing else disturbs it', async () => {
  const page = await ranking();
  const numbers = () => texts(page, '.coin');
  const moving = () =>
    inPage(page, `[...document.querySelectorAll('.row')].filter((row) => row.getAnimations().length > 0).length`);
  const settings = { rankCount: 3 };
  const [yuki, misaki, taro] = [viewer('ゆうき', 150), viewer('みさき', 120), viewer('たろう', 5)];
  await draw(page, settings, [yuki, misaki]);
  expect(await numbers()).toEqual(['$ 150', '$ 120', '$ 0']);
  expect(await moving()).toBe(0);

  await draw(page, settings, [{ ...misaki, giftTotal: 220 }, yuki, taro]);
  expect(await numbers()).toEqual(['$ 120', '$ 150', '$ 0']);
  expect(await texts(page, '.bump .name')).toEqual(['みさき']);
  expect(await moving()).toBe(3);

  await page.clock.runFor(200);
  const halfway = await numbers();
  expect(halfway).not.toContain('$ 220');
  // Likes, and those below the ranks on show, are no news for this ranking.
  await inPage(page, `(window.kept = document.querySelector('.bump'), 0)`);
  await draw(page, settings, [{ ...misaki, giftTotal: 220, likeTotal: 9 }, yuki, taro, viewer('りん', 1)]);
  expect(await inPage(page, 'kept.isConnected')).toBe(true);
  // Another gift is: what is on its way goes on from there.
  await draw(page, settings, [{ ...misaki, giftTotal: 220 }, { ...yuki, giftTotal: 151 }, taro]);
  expect(await numbers()).toEqual([halfway[0], '$ 150', halfway[2]]);

  await page.clock.runFor(800);
  expect(await numbers()).toEqual(['$ 220', '$ 151', '$ 5']);
  await inPage(page, 'RankingCore.clearDisplay()');
  await draw(page, settings, [{ ...misaki, giftTotal: 999 }]);
  expect(await numbers()).toEqual(['$ 999', '$ 0', '$ 0']);
});

test('on the podium the others change places behind the first', async () => {
  const page = await ranking();
  const settings = { rankLayout: 'podium', rankCount: 3 };
  const [yuki, misaki, taro] = [viewer('ゆうき', 150), viewer('みさき', 120), viewer('たろう', 5)];
  await draw(page, settings, [yuki, misaki, taro]);
  await draw(page, settings, [yuki, { ...taro, giftTotal: 130 }, misaki]);
  const onTop = await inPage(
    page,
    `[...Array(10).keys()].map((step) => {
      for (const animation of document.getAnimations()) (animation.pause(), (animation.currentTime = step * 40));
      const { x, y, width, height } = document.querySelector('.rank-1').getBoundingClientRect();
      return document.elementFromPoint(x + width / 2, y + height * 0.7).closest('.pcard').className;
    })`,
  );
  expect(onTop).toEqual(Array(10).fill('pcard rank-1'));
});

test('long numbers fit their podium cards, and names never widen them', async () => {
  const page = await ranking();
  const sizes = () => inPage(page, `[...document.querySelectorAll('.pcard .coin')].map((coin) => coin.style.fontSize)`);
  const people = (total: number) => [1, 2, 3].map((rank) => viewer(`とても長い名前の視聴者さん🌸🌸 ${rank}`, total));
  await draw(page, { rankLayout: 'podium', rankWidth: 320 }, people(123_456));
  expect(await sizes()).toEqual(['', '16px', '']);
  await draw(page, { rankLayout: 'podium', rankWidth: 240 }, people(12_345_678));
  expect(await sizes()).toEqual(['9px', '9px', '9px']);
  for (const rankLayout of ['list', 'slim', 'podium', 'tier', 'bar']) {
    await draw(page, { rankLayout, rankCount: 8, rankWidth: 240 }, people(12_345_678));
    await inPage(page, 'document.getAnimations().forEach((animation) => animation.finish())');
    const outside = `[...document.querySelectorAll('#list *')].filter((part) => part.getBoundingClientRect().right > wrap.getBoundingClientRect().right)`;
    expect([rankLayout, await inPage(page, `${outside}.length`)]).toEqual([rankLayout, 0]);
  }
});

test('a viewer without a picture, or with a broken one, is a silhouette', async () => {
  const page = await overlays.open('/overlay?view=ranking&poll=1');
  const faces = () => inPage(page, `[...document.querySelectorAll('.avatar')].map((face) => face.tagName).join(' ')`);
  // The fourth has none, the seventh a broken one.
  overlays.practice.set({ rankCount: 7 });
  await expect.poll(faces).toBe('IMG IMG IMG svg IMG IMG svg');
});

test('the ranking fills its frame, and keeps its size while it is hidden', async () => {
  const page = await ranking('&rankWidth=320');
  await draw(page, { rankWidth: 320, rankLayout: 'list', rankCount: 3 });
  const scale = () => inPage(page, `wrap.getBoundingClientRect().height / innerHeight`);
  await page.clock.runFor(100);
  await expect.poll(scale).toBeCloseTo(1);
  const before = await inPage(page, 'wrap.style.transform');
  await inPage(page, `(wrap.style.display = 'none', dispatchEvent(new Event('resize')))`);
  expect(await inPage(page, 'wrap.style.transform')).toBe(before);
});

test('a preview shows samples, and lifts who gets a test gift, but no real viewer', async () => {
  // Without its own polls, which would bring the totals of another server than the messages do.
  const page = await overlays.open('/overlay?view=ranking&preview=1', {
    still: true,
    before: (page) => page.route('**/api/**', (route) => route.abort()),
  });
  const leaders = async () => (await texts(page, '.name')).slice(0, 3);
  await expect.poll(() => inPage(page, `document.querySelector('.name')?.textContent`)).toBe('サンプルA');
  const isShown = async () => {
    await page.clock.runFor(20);
    return inPage(page, "wrap.style.visibility === '' && document.fonts.status");
  };
  await expect.poll(isShown).toBe('loaded');
  expect(await leaders()).toEqual(['サンプルA', 'サンプルB', 'サンプルC']);

  const send = (...gift: object[]) =>
    inPage(
      page,
      `dispatchEvent(new MessageEvent('message', { origin, data: { type: 'plumivo-overlay-rank', payload: { rankingViewers: { gift: data } } } }))`,
      [viewer('ゆうき', 9999), ...gift],
    );
  // The samples grow by themselves, but stand still after a test.
  await page.clock.runFor(9000);
  await expect.poll(() => texts(page, '.gauge.full')).not.toEqual([]);
  const test = (total: number) => send({ ...viewer('サンプルT', total), viewerId: 'test-20' });
  await test(1);
  expect(await leaders()).toContain('サンプルT');
  const numbers = await texts(page, '.coin');
  await page.clock.runFor(3500);
  expect((await texts(page, '.coin')).slice(3)).toEqual(numbers.slice(3));
  await test(2);
  await test(3);
  expect((await leaders())[0]).toBe('サンプルT');
  expect(await texts(page, '.name')).not.toContain('ゆうき');
  await send();
  expect((await leaders())[0]).not.toBe('サンプルT');
});

test('a ranking that polls asks for as many as it shows, and a preview stops where it is refused', async () => {
  const asked: string[] = [];
  const said: string[] = [];
  const options = {
    still: true,
    async before(page: Page) {
      await page.addInitScript('window.io = () => ({ on() { return this; } })');
      page.on('request', (request) => {
        const { pathname, search } = new URL(request.url());
        if (pathname === '/api/overlay/ranking') asked.push(search.replace(/&_t=\d+$/, ''));
      });
      page.on('console', (message) => message.type() === 'info' && said.push(message.text()));
    },
  };
  const polling = await overlays.open('/overlay?view=ranking&poll=1&metric=like&setId=7', {
    ...options,
    async before(page) {
      await options.before(page);
      // Without settings: a late answer would bring the saved look back.
      const json = { viewerStats: [viewer('ゆうき', 5)] };
      await page.route('**/api/overlay/ranking?*', (route) => route.fulfill({ json }));
    },
  });
  await expect.poll(() => texts(polling, '.name')).toContain('ゆうき');
  await inPage(polling, `postMessage({ type: 'plumivo-overlay-settings', settings: { rankCount: 8 } }, origin)`);
  await expect.poll(() => inPage(polling, 'list.children.length')).toBe(8);
  await polling.clock.runFor(3000);
  await expect.poll(() => asked.at(-1)).toBe('?limit=8&setId=7&metric=like');

  asked.length = 0;
  const preview = await overlays.open('/bare?view=ranking&preview=1', options);
  await expect.poll(() => asked).toHaveLength(1);
  await preview.clock.runFor(3000);
  await expect.poll(() => said).toHaveLength(1);
  await preview.clock.runFor(3000);
  expect(asked).toEqual(['?limit=10', '?limit=10']);
});
