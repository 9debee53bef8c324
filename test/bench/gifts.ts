import { setTimeout as sleep } from 'node:timers/promises';
import { startPracticeSite } from '../../practice/site.ts';
import type { FlatEvent } from '../../src/rules/live/flat-event.ts';
import { goLive, sharedClock } from '../live-server.ts';
import { type Figure, inTurn } from './figure.ts';

const RULES = 200;
const FLOOD = 2000;
/** So many come in one message of the platform. */
const AT_ONCE = 50;

/** From a viewer's gift to the game, through the whole server. */
export async function measureGifts(): Promise<Figure[]> {
  const { gifts, bare, close } = await openGiftRoad();
  const flood = await inTurn(
    5,
    () => gifts(FLOOD),
    () => bare(FLOOD),
  );
  const one = await inTurn(
    150,
    () => gifts(1),
    () => bare(1),
  );
  await close();
  return [
    // 500 µs are 2,000 gifts a second.
    {
      name: `Gift with ${RULES} rules, of ${FLOOD} at once`,
      unit: 'µs',
      ...flood,
      aim: Number((500 / flood.bare).toFixed(2)),
    },
    // One millisecond more than the bare command.
    { name: 'Gift to its command at the game', unit: 'µs', ...one, aim: Number((1 + 1000 / one.bare).toFixed(2)) },
  ];
}

/** The same gifts with and without the realtime line to the member site. Nothing of it may go before their commands. */
export async function measureSiteLine(): Promise<Figure[]> {
  const site = await startPracticeSite({ token: 'test-token' });
  const withLine = await openGiftRoad({ QVR_SITE_URL: site.url });
  while (site.realtime.sockets.sockets.size === 0) await sleep(50);
  const without = await openGiftRoad();
  const flood = await inTurn(
    9,
    () => withLine.gifts(FLOOD),
    () => without.gifts(FLOOD),
  );
  const one = await inTurn(
    300,
    () => withLine.gifts(1),
    () => without.gifts(1),
  );
  await withLine.close();
  await without.close();
  await site.close();
  return [
    { name: `Gift of ${FLOOD} at once, member site connected or not`, unit: 'µs', ...flood, aim: 1.3 },
    { name: 'Gift to its command, member site connected or not', unit: 'µs', ...one, aim: 1.05 },
  ];
}

/** A live server with its rules and its game. */
async function openGiftRoad(env?: NodeJS.ProcessEnv) {
  let arrived = () => {};
  let lastCommandAt = 0;
  const { send, sendBare, close } = await goLive(
    Array.from({ length: RULES }, (_, id) => ({
      name: `Rule ${id}`,
      triggerData: { giftId: id, giftName: `Gift ${id}` },
      steps: [{ type: 'command', command: 'summon tnt ~ ~ ~' }],
    })),
    {
      answer(command) {
        lastCommandAt = sharedClock();
        if (command.startsWith('asplayer')) arrived();
        return '';
      },
    },
    env,
  );

  /** From the start, as `begin` gives it, until the last of so many commands is at the game. In µs for each. */
  async function cost(commands: number, begin: () => Promise<number>) {
    // Titles and fireworks follow the commands.
    while (sharedClock() - lastCommandAt < 30) await sleep(30);
    let left = commands;
    const last = new Promise<number>((resolve) => {
      arrived = () => {
        if (--left === 0) resolve(sharedClock());
      };
    });
    const began = await begin();
    return (((await last) - began) * 1000) / commands;
  }

  const gifts = (count: number) =>
    cost(count, async () => {
      const sent = Array.from({ length: count }, (_, n) => giftOf(n));
      const messages = Array.from({ length: Math.ceil(count / AT_ONCE) }, () => sent.splice(0, AT_ONCE));
      return (await send(messages)).beganAt;
    });
  const bare = (count: number) => cost(count, () => sendBare(count));

  return { gifts, bare, close };
}

function giftOf(n: number): FlatEvent {
  const [viewer, id] = [n % 300, n % RULES];
  return {
    platform: 'tiktok',
    userId: `${viewer}`,
    uniqueId: `viewer${viewer}`,
    giftId: `${id}`,
    giftName: `Gift ${id}`,
    diamondCount: 1,
  };
}
