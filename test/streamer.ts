/** A streamer with rules and a game, who can go live on practice lives. */
import { once } from 'node:events';
import { join } from 'node:path';
import type { Router } from 'express';
import type { Socket } from 'socket.io-client';
import { expect, vi } from 'vitest';
import { environmentFor, type LedHosts } from '../practice/preload.ts';
import { startPracticeRcon } from '../practice/rcon.ts';
import type { PracticeSwitchbot } from '../practice/room/switchbot.ts';
import type { SiteRow } from '../practice/site/data/streamer-data.ts';
import { startPracticeSite } from '../practice/site.ts';
import type { LocalOverlayPayload } from '../src/rules/overlay/overlay-payload.ts';
import { cleanUp, startTestServer } from './server.ts';
import { signIn } from './sign-in.ts';

interface Lives {
  hosts: LedHosts;
  signing?: Router;
  /** The streamer's names on the platforms. */
  profile?: SiteRow;
  /** The streamer's lamps. */
  switchbot?: PracticeSwitchbot;
  /** What runs as the server, a file beside this one. */
  program?: string;
}

export async function startStreamer({ hosts, signing, profile, switchbot, program = 'watched-server.ts' }: Lives) {
  const site = await startPracticeSite({
    token: 'test-token',
    ...(signing && { signing }),
    ...(switchbot && { switchbot }),
  });
  if (profile) site.data.saveAccount('profile', profile);
  const game = await startPracticeRcon({ players: ['local-user'] });
  const options = {
    program: join(import.meta.dirname, program),
    env: {
      ...environmentFor(hosts),
      QVR_SITE_URL: site.url,
      RCON_HOST: game.host,
      RCON_PASSWORD: game.password,
    },
  };
  let server = await startTestServer(options);
  let own = await signIn(server.url);
  let page: Socket;

  function openPage() {
    page = own.connect();
    page.on('overlay:update', (payload) => {
      streamer.shown = payload;
    });
    page.on('log', (line) => streamer.told.push(line));
  }

  const streamer = {
    get url() {
      return server.url;
    },
    site,
    game,
    /** What overlays show now. */
    shown: undefined as LocalOverlayPayload | undefined,
    /** The lines of the streamer's log. */
    told: [] as string[],
    ask: async (path: string, body?: object) => (await own.ask(path, body)).json(),
    /** To the program, when it takes orders. */
    order: (order: object) => server.process.send(order),
    isLive: (state: string) =>
      vi.waitFor(async () => expect(await streamer.ask('live/status')).toMatchObject({ state }), 10_000),
    /** How many timers and sockets the server has open. */
    async countOpen(): Promise<number> {
      server.process.send('what is open?');
      const [count] = await once(server.process, 'message');
      return count;
    },
    /** The server is killed, and started again on the same data. */
    async crash() {
      const { userData } = server;
      page.close();
      server.process.kill('SIGKILL');
      await once(server.process, 'exit');
      server = await startTestServer({ ...options, userData });
      own = await signIn(server.url);
      openPage();
    },
    async close() {
      page.close();
      await cleanUp();
      await site.close();
      await game.close();
    },
  };
  openPage();
  // The rules come from the member site, and no command goes out before the player is known.
  await vi.waitFor(() => {
    expect(streamer.shown?.actions.length).toBeGreaterThan(0);
    expect(game.commands).toContain('op local-user');
    // By then the server has started everything, also what waits for the page to come first.
    expect(site.realtime.engine.clientsCount).toBeGreaterThan(0);
  }, 10_000);
  return streamer;
}
