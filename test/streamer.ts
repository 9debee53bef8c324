/** A streamer with rules and a game, who can go live on practice lives. */
import { once } from 'node:events';
import { join } from 'node:path';
import type { Router } from 'express';
import { expect, vi } from 'vitest';
import { environmentFor, type LedHosts } from '../practice/preload.ts';
import { startPracticeRcon } from '../practice/rcon.ts';
import { startPracticeSite } from '../practice/site.ts';
import type { SiteRow } from '../practice/streamer-data.ts';
import type { LocalOverlayPayload } from '../src/rules/overlay/overlay-payload.ts';
import { cleanUp, startTestServer } from './server.ts';
import { signIn } from './sign-in.ts';

interface Lives {
  hosts: LedHosts;
  signing?: Router;
  /** The streamer's names on the platforms. */
  profile?: SiteRow;
}

export async function startStreamer({ hosts, signing, profile }: Lives) {
  const site = await startPracticeSite({ token: 'test-token', ...(signing && { signing }) });
  if (profile) site.data.saveAccount('profile', profile);
  const game = await startPracticeRcon({ players: ['local-user'] });
  const server = await startTestServer({
    program: join(import.meta.dirname, 'watched-server.ts'),
    env: {
      ...environmentFor(hosts),
      QVR_SITE_URL: site.url,
      RCON_HOST: game.host,
      RCON_PASSWORD: game.password,
    },
  });
  const { ask, connect } = await signIn(server.url);
  const page = connect();

  const streamer = {
    game,
    /** What overlays show now. */
    shown: undefined as LocalOverlayPayload | undefined,
    /** The lines of the streamer's log. */
    told: [] as string[],
    ask: async (path: string, body?: object) => (await ask(path, body)).json(),
    isLive: (state: string) =>
      vi.waitFor(async () => expect(await streamer.ask('live/status')).toMatchObject({ state }), 10_000),
    /** How many timers and sockets the server has open. */
    async countOpen(): Promise<number> {
      server.process.send('what is open?');
      const [count] = await once(server.process, 'message');
      return count;
    },
    async close() {
      page.close();
      await cleanUp();
      await site.close();
      await game.close();
    },
  };
  page.on('overlay:update', (payload) => {
    streamer.shown = payload;
  });
  page.on('log', (line) => streamer.told.push(line));
  // The rules come from the member site, and no command goes out before the player is known.
  await vi.waitFor(() => {
    expect(streamer.shown?.actions.length).toBeGreaterThan(0);
    expect(game.commands).toContain('op local-user');
  }, 10_000);
  return streamer;
}
