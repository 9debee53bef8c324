/** The whole server in a process that also plays the live platform: `live-server.ts` says what viewers send. */
import { setTimeout as sleep } from 'node:timers/promises';
import type { FlatEvent } from '../src/rules/live/flat-event.ts';
import { services } from '../src/server/index.ts';
import { type GiftRule, sharedClock } from './live-server.ts';

export type LiveOrder =
  /** Makes a set of these rules and goes live with it. Answered with the ids of the rules. */
  | { type: 'go-live'; rules: GiftRule[] }
  /** Platforms send the events of a moment in one message. Answered with a `LiveReport`. */
  | { type: 'gifts'; messages: FlatEvent[][] }
  /** For comparison: as many commands to the game, past the server. Answered with the time they began at. */
  | { type: 'bare-commands'; count: number };

/** How the gifts went. */
export interface LiveReport {
  /** When the first came, by `sharedClock`. */
  beganAt: number;
  /** For how long the event loop was busy without a break, as `watchTurns` gives it. */
  longTurn: number;
}

const USERNAME = 'local-user';
/** Between two messages. */
const PAUSE_MS = 5;
let setId: number | null = null;

process.on('message', async (order: LiveOrder) => {
  if (order.type === 'go-live') process.send?.(await goLive(order.rules));
  else if (order.type === 'gifts') process.send?.(await receive(order.messages));
  else if (order.type === 'bare-commands') process.send?.(await sendBareCommands(order.count));
});

async function goLive(rules: GiftRule[]) {
  setId = services.db.createActionSet(1, 'live');
  const ids = rules.map((rule) => services.db.saveActionV2(1, { ...rule, setId }));
  // As each connection to the platform does. Every gift that no list has would be written to a file when it comes.
  const gifts = rules.map(({ triggerData: { giftId, giftName } }) => ({ id: giftId, name: giftName }));
  await services.giftCatalog.mergeFetchedGifts({ fetchAvailableGifts: async () => gifts }, '', USERNAME);
  services.connections.connections.set(USERNAME, { tiktokLive: null, setId, platform: 'tiktok' });
  return ids;
}

async function receive(messages: FlatEvent[][]): Promise<LiveReport> {
  const longTurn = watchTurns();
  const beganAt = sharedClock();
  for (const message of messages) {
    for (const event of message) services.gifts.handleGiftEvent(USERNAME, setId, event);
    await sleep(PAUSE_MS);
  }
  return { beganAt, longTurn: longTurn() };
}

async function sendBareCommands(count: number): Promise<number> {
  const { bareCommand } = await import('./bench/rcon.ts');
  const { RCON_HOST: host, RCON_PASSWORD: password } = services.config;
  const beganAt = sharedClock();
  let left = count;
  // As many at a time as the server lets log in.
  const lane = async () => {
    while (left-- > 0) await bareCommand({ host, password });
  };
  await Promise.all(Array.from({ length: 8 }, lane));
  return beganAt;
}

/**
 * Watches for how long the event loop is busy without a break. Gives the third longest time, in ms of the loop's own
 * work: beside other programs the garbage collection makes one or two of them long.
 */
function watchTurns(): () => number {
  const turns: number[] = [];
  let before = process.threadCpuUsage();
  const timer = setInterval(() => {
    const { user, system } = process.threadCpuUsage(before);
    before = process.threadCpuUsage();
    turns.push((user + system) / 1000);
  }, 1);
  return () => {
    clearInterval(timer);
    return turns.sort((a, b) => b - a)[2] ?? 0;
  };
}
