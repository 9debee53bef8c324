import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Socket } from 'socket.io-client';
import { type PracticeRcon, type PracticeRconOptions, startPracticeRcon } from '../practice/rcon.ts';
import type { FlatEvent } from '../src/rules/live/flat-event.ts';
import type { ActionDraft } from '../src/server/database/actions.ts';
import type { LiveOrder, LiveReport } from './live-process.ts';
import { cleanUp, startTestServer } from './server.ts';
import { signIn } from './sign-in.ts';

export type GiftRule = ActionDraft & { triggerData: Record<string, unknown> };

export interface LiveServer {
  userData: string;
  game: PracticeRcon;
  /** One of the streamer's own pages. It also hears what overlays hear. */
  page: Socket;
  ruleIds: number[];
  /** The messages of the platform, one after the other. Settles when all are handled; their rules may still run. */
  send(messages: FlatEvent[][]): Promise<LiveReport>;
  /** For comparison: sends as many commands to the game past the server, and gives the time they began at. */
  sendBare(count: number): Promise<number>;
  close(): Promise<void>;
}

/** The same for all processes, in ms. */
export function sharedClock(): number {
  return Number(process.hrtime.bigint()) / 1e6;
}

/** A server that is live with these rules, while the streamer's player is in the game. */
export async function goLive(
  rules: GiftRule[],
  gameOptions?: PracticeRconOptions,
  env: NodeJS.ProcessEnv = {},
): Promise<LiveServer> {
  const game = await startPracticeRcon({ players: ['local-user'], ...gameOptions });
  const server = await startTestServer({
    program: join(import.meta.dirname, 'live-process.ts'),
    env: { RCON_HOST: game.host, RCON_PASSWORD: game.password, ...env },
  });
  async function ask(order: LiveOrder) {
    const answered = once(server.process, 'message');
    server.process.send(order);
    const [answer] = await answered;
    return answer;
  }
  const ruleIds = await ask({ type: 'go-live', rules });

  const page = (await signIn(server.url)).connect();
  await new Promise<void>((resolve) => page.once('connect', resolve));
  // No command goes out before the player is known.
  while (!game.commands.includes('op local-user')) await sleep(10);
  game.commands.length = 0;

  return {
    userData: server.userData,
    game,
    page,
    ruleIds,
    send: (messages) => ask({ type: 'gifts', messages }),
    sendBare: (count) => ask({ type: 'bare-commands', count }),
    async close() {
      page.close();
      await cleanUp();
      await game.close();
    },
  };
}
