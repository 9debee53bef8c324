import { once } from 'node:events';
import { join } from 'node:path';
import { io } from 'socket.io-client';
import { afterEach, expect, test, vi } from 'vitest';
import { environmentFor } from '../practice/preload.ts';
import { startPracticeRcon } from '../practice/rcon.ts';
import { startPracticeSite } from '../practice/site.ts';
import { type PracticeTiktok, startPracticeTiktok } from '../practice/tiktok.ts';
import { give } from '../practice/tiktok-messages.ts';
import type { LocalOverlayPayload } from '../src/rules/overlay-payload.ts';
import { cleanUp, startTestServer } from './server.ts';

const open: { close(): unknown }[] = [];
afterEach(async () => {
  await cleanUp();
  for (const one of open.splice(0)) await one.close();
});

const DROPS = 5;

/** A server whose streamer has rules and a game, and can go live on the practice live. */
async function start(tiktok: PracticeTiktok) {
  const site = await startPracticeSite({ token: 'test-token', signing: tiktok.signing });
  const game = await startPracticeRcon({ players: ['local-user'] });
  const server = await startTestServer({
    program: join(import.meta.dirname, 'watched-server.ts'),
    env: {
      ...environmentFor(tiktok.hosts),
      QVR_SITE_URL: site.url,
      RCON_HOST: game.host,
      RCON_PASSWORD: game.password,
    },
  });
  const signIn = await fetch(server.url);
  const cookie = signIn.headers.get('set-cookie')?.split(';')[0] ?? '';
  const page = io(server.url, { extraHeaders: { cookie }, transports: ['websocket'] });
  open.push(page, site, game, tiktok);

  const ask = async (path: string, body?: object) => {
    const headers = { cookie, 'content-type': 'application/json' };
    const response = await fetch(
      `${server.url}/api/live/${path}`,
      body ? { method: 'POST', headers, body: JSON.stringify(body) } : { headers },
    );
    return response.json();
  };
  return { server, game, page, ask };
}

test('a live with five dropped lines: every gift counts once, and nothing is left of it in the end', async () => {
  const tiktok = await startPracticeTiktok();
  const { server, game, page, ask } = await start(tiktok);
  let shown: LocalOverlayPayload | undefined;
  page.on('overlay:update', (payload) => {
    shown = payload;
  });
  const told: string[] = [];
  page.on('log', (line) => told.push(line));
  const countOpen = async (): Promise<number> => {
    server.process.send('what is open?');
    const [count] = await once(server.process, 'message');
    return count;
  };
  // The rules come from the member site, and no command goes out before the player is known.
  await vi.waitFor(() => {
    expect(shown?.actions.length).toBeGreaterThan(0);
    expect(game.commands).toContain('op local-user');
  }, 10_000);
  const openBefore = await countOpen();

  const isLive = (state: string) =>
    vi.waitFor(async () => expect(await ask('status')).toMatchObject({ state }), 10_000);
  const connect = async () => {
    expect(await ask('connect', { channelId: '@Practice', platform: 'tiktok' })).toEqual({ state: 'connecting' });
  };
  const gift = (name: string) => tiktok.gifts.find((one) => one.name === name) ?? expect.fail(name);
  const [rose, confetti] = [gift('Rose'), gift('Confetti')];
  const mika = { id: '71', handle: 'mika', nickname: 'ミカ' };
  const ren = { id: '72', handle: 'ren', nickname: 'れん' };
  let count = 0;
  const sendRoses = (more: number) => {
    while (more-- > 0) tiktok.send(give({ from: mika, gift: rose, streak: '9', count: ++count, goesOn: true }));
  };

  await connect();
  await isLive('connected');
  for (let drop = 0; drop < DROPS; drop++) {
    sendRoses(20);
    tiktok.send(give({ from: ren, gift: confetti }));
    tiktok.drop();
    await isLive('disconnected');
    sendRoses(5);
    // The first time it comes back by itself. Then the streamer is quicker.
    if (drop > 0) await connect();
    await isLive('connected');
  }
  // The streak has gone on through it all.
  tiktok.send(give({ from: mika, gift: rose, streak: '9', count: ++count }));

  const chickens = () => game.commands.filter((command) => command.endsWith('cooked_chicken 1')).length;
  await vi.waitFor(() => {
    expect(chickens()).toBe(count);
    expect(shown).toMatchObject({
      metrics: { 'tiktok.coins': count * rose.coins + DROPS * confetti.coins },
      viewerStats: [
        { nickname: 'れん', giftTotal: DROPS * confetti.coins },
        { nickname: 'ミカ', giftTotal: count * rose.coins },
      ],
    });
  }, 10_000);
  // One live, whatever happened to the line.
  expect(told.filter((line) => line.includes('リセットしました'))).toHaveLength(2);

  expect(await ask('disconnect', {})).toEqual({ state: 'disconnected', connected: [] });
  await vi.waitFor(() => expect(tiktok.lines).toBe(0), 10_000);
  // Each of the six connections could have left something.
  await vi.waitFor(async () => expect(await countOpen()).toBeLessThanOrEqual(openBefore), 10_000);
}, 60_000);
