import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { Socket } from 'socket.io-client';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { environmentFor } from '../../practice/preload.ts';
import { type PracticeRcon, startPracticeRcon } from '../../practice/rcon.ts';
import { type PracticeSite, startPracticeSite } from '../../practice/site.ts';
import { type PracticeTiktok, startPracticeTiktok } from '../../practice/tiktok.ts';
import { give } from '../../practice/tiktok-messages.ts';
import type { LocalOverlayPayload } from '../../src/rules/overlay/overlay-payload.ts';
import type { Action, ActionSet } from '../../src/rules/records.ts';
import { cleanUp, startTestServer, type TestServer } from '../server.ts';
import { type OwnPage, signIn } from '../sign-in.ts';
import { connected, inPage, useOverlays } from './browser.ts';

/** What viewers and the streamer do, from the server to the pages in the streaming software and back. */

const overlays = useOverlays();
/** What a spin can win, each with a word of the command that its rule sends. */
const PRIZES: Record<string, string> = { Rose: 'cooked_chicken', 'Finger Heart': 'instant_health' };
const MIKA = { id: '71', handle: 'mika', nickname: 'ミカ' };
let tiktok: PracticeTiktok;
let site: PracticeSite;
let game: PracticeRcon;
let server: TestServer;
let own: OwnPage;
let socket: Socket;
let rules: readonly Action[] = [];

beforeAll(async () => {
  tiktok = await startPracticeTiktok();
  site = await startPracticeSite({ token: 'test-token', signing: tiktok.signing });
  site.data.save('overlay_settings', {
    set_id: 1,
    slot: 0,
    settings: { giftFeedEnabled: true, smartbarItems: ['coins'] },
  });
  site.data.save('roulettes', { id: 1, gifts: Object.keys(PRIZES) });
  game = await startPracticeRcon({ players: ['local-user'] });
  server = await startTestServer({
    env: {
      ...environmentFor(tiktok.hosts),
      QVR_SITE_URL: site.url,
      RCON_HOST: game.host,
      RCON_PASSWORD: game.password,
    },
  });

  own = await signIn(server.url);
  socket = own.connect();
  socket.on('streamerUpdate', ({ sets }: { sets: ActionSet[] }) => {
    rules = sets.flatMap(({ actions = [] }) => actions);
  });
  // The sets come from the member site, and no command goes out before the player is known.
  await vi.waitFor(() => {
    expect(rules).not.toEqual([]);
    expect(game.commands).toContain('op local-user');
  }, 10_000);
  await own.ask('live/connect', { channelId: '@practice', platform: 'tiktok' });
  await vi.waitFor(async () => {
    expect(await (await own.ask('live/status')).json()).toMatchObject({ state: 'connected' });
  }, 10_000);
});
afterAll(async () => {
  socket?.close();
  await cleanUp();
  await site?.close();
  await game?.close();
  await tiktok?.close();
});

/** A page of the server. Its clock runs as usual, and can be turned on. */
const open = (address: string) =>
  overlays.open(new URL(address, server.url).href, { before: (page) => page.clock.install() });

function giveRose() {
  const gift = tiktok.gifts.find(({ name }) => name === 'Rose') ?? expect.fail('There is no Rose');
  tiktok.send(give({ from: MIKA, gift }));
}

/** Runs a rule by hand. */
function run(name: string) {
  socket.emit('manualExecute', { username: 'local-user', actionId: rules.find((rule) => rule.name === name)?.id });
}

/** How often the game has got each prize. */
function given() {
  const times = (word: string) => game.commands.filter((command) => command.includes(word)).length;
  return Object.fromEntries(Object.entries(PRIZES).map(([gift, word]) => [gift, times(word)]));
}

/** Turns the page's clock on until the light has landed, and gives the winner. */
async function seeLanding(page: Page): Promise<string> {
  for (;;) {
    await page.clock.runFor(500);
    const winner = await inPage<string>(page, "document.querySelector('.roulette-final')?.dataset.giftName");
    if (winner) return winner;
  }
}

test('a gift moves the ranking, counts up the smart bar and lights the band of its rule', async () => {
  const [list, ranking, bar] = await Promise.all([
    open('/overlay'),
    open('/overlay?view=ranking'),
    open('/overlay?view=smart-bar'),
  ]);
  await connected(list);
  await bar.locator('#v-coins', { hasText: /^0$/ }).waitFor();

  giveRose();
  const band = list.locator('.qvr-gf-t', { hasText: '焼き鳥の差し入れ' });
  expect(await band.locator('.qvr-gf-ct').textContent()).toBe('x1');
  expect(await band.locator('.qvr-gf-st').textContent()).toMatch(/^ミカ/);
  await bar.locator('#v-coins', { hasText: /^1$/ }).waitFor();
  await ranking.locator('.rank-1', { hasText: 'ミカ' }).locator('.coin', { hasText: /1$/ }).waitFor();
  await vi.waitFor(() => expect(given()).toEqual({ Rose: 1, 'Finger Heart': 0 }));
});

test('the overlays on the member site show the same gift', async () => {
  const address = `${site.url}/o/practice-overlays`;
  const [list, ranking, bar] = await Promise.all([
    open(address),
    open(`${address}?view=ranking`),
    open(`${address}?view=smart-bar`),
  ]);
  await connected(list);
  // Until the bar has heard the server, it shows 0.
  const { metrics } = (await (await own.ask('overlay/data')).json()) as LocalOverlayPayload;
  const coins = Number(metrics['tiktok.coins']);
  giveRose();
  await list.locator('.qvr-gf-t', { hasText: '焼き鳥の差し入れ' }).waitFor();
  await bar.locator('#v-coins', { hasText: new RegExp(`^${coins + 1}$`) }).waitFor();
  await ranking.locator('.rank-1').waitFor();
});

test('a roulette of another set than the one on show has its board here and on the member site', async () => {
  const pages = await Promise.all([open('/overlay'), open(`${site.url}/o/practice-overlays`)]);
  await Promise.all(pages.map(connected));
  run('罰ゲームを回す');
  await Promise.all(pages.map((page) => page.locator('.roulette-lit').waitFor()));
  const [winner, other] = await Promise.all(pages.map(seeLanding));
  expect(other).toBe(winner);
});

test('a roulette lands on the winner, whose rule runs once however many pages show it', async () => {
  const pages = await Promise.all([open('/overlay'), open('/overlay')]);
  // A spin is shown by the pages that are connected when it starts.
  await Promise.all(pages.map(connected));
  game.commands.length = 0;
  run('コイン3万枚ごとに運命のルーレット');
  await Promise.all(pages.map((page) => page.locator('.roulette-lit').waitFor()));
  expect(given()).toEqual({ Rose: 0, 'Finger Heart': 0 });

  const [winner, other] = await Promise.all(pages.map(seeLanding));
  expect(other).toBe(winner);
  // Commands keep their order: what the second page has set off would come before this one's.
  run('フォローありがとうの花束');
  await vi.waitFor(() => expect(game.commands.join()).toContain('sunflower'));
  expect(given()).toEqual({ Rose: 0, 'Finger Heart': 0, [winner ?? '']: 1 });
});

test('a member site that falls silent holds up no press here with its pictures', async () => {
  const paths = Array.from({ length: 8 }, (_, index) => `/oi/${index}.png`);
  for (const path of paths) site.answer(path, 'never');
  const page = await open('/overlay');
  await inPage(page, `window.pictures = ${JSON.stringify(paths)}.map((src) => Object.assign(new Image(), { src }))`);
  await vi.waitFor(() => expect(site.requests.filter(({ path }) => paths.includes(path)).length).toBeGreaterThan(5));
  const answered = inPage<number>(page, "fetch('/api/live/status').then(({ status }) => status)");
  expect(await Promise.race([answered, sleep(5000, 'late')])).toBe(200);
});
