import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterEach, expect, test, vi } from 'vitest';
import { type PracticeRcon, startPracticeRcon } from '../practice/rcon.ts';
import type { FlatEvent } from '../src/rules/live/flat-event.ts';
import type { LocalOverlayPayload } from '../src/rules/overlay/overlay-payload.ts';
import { type GiftRule, goLive, type LiveServer } from './live-server.ts';

const GIFTS = 2000;
const VIEWERS = 300;
const RULES = 200;
const PRICE = 5;
const COIN_STEP = 500;

let live: LiveServer | undefined;
let nextGame: PracticeRcon | undefined;
afterEach(async () => {
  await live?.close();
  await nextGame?.close();
});

test('a storm of gifts while the game dies: each counts once, and each command is sent or reported', async () => {
  const died = Promise.withResolvers<void>();
  let commandsLeft = 700;
  live = await goLive(rules(), {
    answer(command) {
      if (isPaid(command) && --commandsLeft === 0) died.resolve(live?.game.close());
      return '';
    },
  });
  const { game, page, send, userData } = live;
  const told = { done: 0, failed: 0, skipped: 0 };
  page.on('log', (line: string) => {
    if (line.startsWith('⚡ 実行: ')) told.done++;
    if (line.startsWith('⚠️ コマンドに失敗しました: ')) told.failed++;
    if (line.startsWith('⚠️ Minecraftサーバーが起動していません')) told.skipped++;
  });
  let shown: LocalOverlayPayload | undefined;
  page.on('overlay:update', (payload) => {
    shown = payload;
  });

  const { messages, coins } = storm();
  const quarter = Math.ceil(messages.length / 4);
  const sendQuarter = () => send(messages.splice(0, quarter));
  // Not measured: at first the code is still being compiled.
  await sendQuarter();
  const meetsDeath = await sendQuarter();
  await died.promise;
  const isDead = await sendQuarter();
  const { host, password, players } = game;
  nextGame = await startPracticeRcon({ host, password, players });
  const isBack = await sendQuarter();
  await vi.waitFor(() => expect(told.done + told.failed + told.skipped).toBe(GIFTS), 30_000);

  expect(told.skipped).toBeGreaterThan(100);
  const arrived = [...game.commands, ...nextGame.commands].filter(isPaid).length;
  expect(arrived).toBeGreaterThanOrEqual(told.done);
  expect(arrived).toBeLessThanOrEqual(told.done + told.failed);

  const total = GIFTS * PRICE;
  await vi.waitFor(() => {
    expect(shown?.metrics).toMatchObject({ 'tiktok.coins': total, winCurrent: total / COIN_STEP });
  }, 10_000);
  const file = new BetterSqlite3(join(userData, 'data.db'), { readonly: true });
  const ranking = file.prepare('SELECT viewer_id, gift_total FROM viewer_stats').raw();
  await vi.waitFor(() => expect(new Map(ranking.all() as [string, number][])).toEqual(coins), 10_000);
  file.close();
  for (const { longTurn } of [meetsDeath, isDead, isBack]) expect(longTurn).toBeLessThan(50);
});

/** Every second gift can be sent in streaks, and its rule runs step by step. The last rule counts coins. */
function rules(): GiftRule[] {
  const command = { type: 'command', command: '/give {player} bread 1 {viewer}' };
  const forGifts = Array.from({ length: RULES - 1 }, (_, giftId) => ({
    name: `Rule ${giftId}`,
    triggerData: { giftId, giftName: `Gift ${giftId}` },
    steps: isStreakGift(giftId) ? [command, { type: 'wait' }] : [command],
  }));
  const forCoins = {
    name: 'Win',
    triggerData: { giftMode: 'coin', coinMode: 'cumulative', threshold: COIN_STEP },
    device: 'mix',
    steps: [{ type: 'win', delta: 1 }],
  };
  return [...forGifts, forCoins];
}

const isPaid = (command: string) => command.startsWith('asplayer');
const isStreakGift = (giftId: number) => giftId % 2 === 0;

/** Many viewers send at the same time, and what is told of a running streak comes out of order. */
function storm() {
  const random = randomFrom(1);
  const below = (limit: number) => Math.floor(random() * limit);
  const coins = new Map<string, number>();
  const sending: FlatEvent[][] = [];
  for (let left = GIFTS; left > 0; ) {
    const count = Math.min(left, 1 + below(9));
    left -= count;
    const userId = String(below(VIEWERS));
    coins.set(userId, (coins.get(userId) ?? 0) + count * PRICE);
    const giftId = below(RULES - 1);
    const event = {
      platform: 'tiktok',
      userId,
      uniqueId: `viewer${userId}`,
      giftId: String(giftId),
      giftName: `Gift ${giftId}`,
      diamondCount: PRICE,
    };
    if (isStreakGift(giftId)) {
      const streak = { ...event, giftType: 1, groupId: `streak ${left}` };
      const totals = Array.from({ length: count - 1 }, (_, n) => n + 1).sort(() => random() - 0.5);
      const progress = totals.map((repeatCount) => ({ ...streak, repeatCount, repeatEnd: false }));
      sending.push([...progress, { ...streak, repeatCount: count, repeatEnd: true }]);
    } else {
      sending.push(Array(count).fill({ ...event, giftType: 2, repeatEnd: true }));
    }
  }

  const events: FlatEvent[] = [];
  while (sending.length > 0) {
    const next = below(Math.min(sending.length, 30));
    const event = sending[next]?.shift();
    if (event) events.push(event);
    else sending.splice(next, 1);
  }
  const messages: FlatEvent[][] = [];
  while (events.length > 0) messages.push(events.splice(0, 1 + below(20)));
  return { messages, coins };
}

/** The same numbers in every run. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}
