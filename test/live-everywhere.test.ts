/**
 * Live on all sites at once, while their lines drop again and again. `LIVE_SECONDS=600 npx vitest run
 * test/live-everywhere.test.ts` runs it long.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import * as kickMessages from '../practice/kick.ts';
import { startPracticeTiktok } from '../practice/tiktok.ts';
import * as tiktokMessages from '../practice/tiktok-messages.ts';
import * as twitchMessages from '../practice/twitch.ts';
import { startPracticeYoutube } from '../practice/youtube.ts';
import * as youtubeItems from '../practice/youtube-items.ts';
import type { HurriedOrder } from './hurried-server.ts';
import { cleanUp, closeLater } from './server.ts';
import { startStreamer } from './streamer.ts';

const SECONDS = Number(process.env.LIVE_SECONDS) || 0;
/** A line that has held for so long is brought back as often as a new one. */
const HOLD_MS = 31_000;

afterEach(cleanUp);

vi.setConfig({ testTimeout: 90_000 + SECONDS * 2000 });

/** All four sites, and a streamer who isn't live yet. */
async function startEverywhere(program?: string) {
  const tiktok = await startPracticeTiktok();
  const youtube = await startPracticeYoutube();
  const kick = await kickMessages.startPracticeKick();
  const twitch = await twitchMessages.startPracticeTwitch();
  const streamer = await startStreamer({
    hosts: { ...tiktok.hosts, ...youtube.hosts, ...kick.hosts, ...twitch.hosts },
    signing: tiktok.signing,
    profile: { tiktokId: 'practice', ...youtube.profile, ...kick.profile, ...twitch.profile },
    ...(program && { program }),
  });
  closeLater(streamer, tiktok, youtube, kick, twitch);
  const gift = (name: string) => tiktok.gifts.find((one) => one.name === name) ?? expect.fail(name);
  const confetti = gift('Confetti');
  let rounds = 0;

  const lives = {
    tiktok,
    youtube,
    kick,
    twitch,
    streamer,
    gift,
    /** One viewer on each site pays. */
    giveEverywhere() {
      rounds++;
      kick.send(kickMessages.give({ id: 71, name: 'mika' }, { id: 'flex', name: 'Flex', coins: 10_000 }));
      youtube.send(youtubeItems.superChat({ id: 'UC-aoi', name: 'aoi' }, '$5.00'));
      twitch.send(twitchMessages.cheer({ id: '72', login: 'ren' }, 300));
      tiktok.send(tiktokMessages.give({ from: { id: '73', handle: 'sora', nickname: 'sora' }, gift: confetti }));
    },
    /** What the ranking then has of them. */
    given: () => [
      { nickname: 'mika', giftTotal: rounds * 10_000 },
      { nickname: 'aoi', giftTotal: rounds * 750 },
      { nickname: 'ren', giftTotal: rounds * 300 },
      { nickname: 'sora', giftTotal: rounds * 100 },
    ],
    async connect(...platforms: string[]) {
      for (const platform of platforms) {
        await streamer.ask('live/connect', { channelId: '', platform });
        await vi.waitFor(async () => {
          const { connected } = (await streamer.ask('live/status')) as { connected: object[] };
          expect(connected).toContainEqual({ platform });
        }, 15_000);
      }
    },
    areLive: (count: number) =>
      vi.waitFor(
        async () => expect(await streamer.ask('live/status')).toMatchObject({ connected: { length: count } }),
        15_000,
      ),
    /** The lines that can drop are all there. */
    linesAreOpen: () =>
      vi.waitFor(() => expect([tiktok, kick, twitch].map(({ lines }) => lines)).toEqual([1, 1, 1]), 15_000),
  };
  return lives;
}

test('what was paid counts once on each site, whatever its line does, and nothing is left in the end', async () => {
  const lives = await startEverywhere();
  const { tiktok, youtube, kick, twitch, streamer, giveEverywhere, given } = lives;
  const { ask, countOpen } = streamer;
  const openBefore = await countOpen();
  const dropEverywhere = () => {
    youtube.faults.push('cut', 500);
    for (const site of [tiktok, kick, twitch]) site.drop();
  };

  await lives.connect('tiktok', 'youtube', 'kick', 'twitch');
  const end = Date.now() + SECONDS * 1000;
  let rounds = 0;
  for (;;) {
    await lives.linesAreOpen();
    await lives.areLive(4);
    if (SECONDS > 0) await sleep(HOLD_MS);
    giveEverywhere();
    rounds++;
    if (rounds > 1 && Date.now() >= end) break;
    dropEverywhere();
  }
  await vi.waitFor(() => {
    expect(streamer.shown).toMatchObject({
      metrics: { 'tiktok.coins': rounds * 11_150 },
      viewerStats: given(),
    });
  }, 15_000);
  // Whoever reads the log sees that the live goes on.
  expect(streamer.told.filter((line) => line.startsWith('[kick] 繋がりました'))).toHaveLength(rounds);

  expect(await ask('live/disconnect', {})).toEqual({ state: 'disconnected', connected: [] });
  await vi.waitFor(() => expect([tiktok, kick, twitch].map(({ lines }) => lines)).toEqual([0, 0, 0]), 10_000);
  await vi.waitFor(async () => expect(await countOpen()).toBeLessThanOrEqual(openBefore), 10_000);
});

test('an evening on which everything fails: each gift runs once, for the same set, and all lines come back', async () => {
  const lives = await startEverywhere('hurried-server.ts');
  const { tiktok, kick, twitch, streamer } = lives;
  const { ask, game, told } = streamer;
  const order = (sent: HurriedOrder) => streamer.order(sent);
  const mainSet = 'はじめてのマイクラ耐久（5勝で終われる）';
  const yui = { id: '74', handle: 'yui', nickname: 'yui' };
  let count = 0;
  /** Whether or not anybody listens. No roulette gives this gift. */
  const goOn = () => {
    const sent = { from: yui, gift: lives.gift('TikTok') };
    for (let i = 0; i < 5; i++) tiktok.send(tiktokMessages.give({ ...sent, streak: String(++count) }));
  };
  const allIsWell = async () => {
    await lives.linesAreOpen();
    await lives.areLive(4);
    lives.giveEverywhere();
    goOn();
    await everyGiftRan();
    expect(await ask('live/status')).toMatchObject({ liveSetName: mainSet });
  };
  const everyGiftRan = () =>
    vi.waitFor(() => {
      expect(game.commands.filter((command) => command.includes('CustomName:"yui"'))).toHaveLength(5 * count);
      const yuiGave = { nickname: 'yui', giftTotal: count };
      expect(streamer.shown?.viewerStats).toMatchObject(
        [...lives.given(), yuiGave].filter(({ giftTotal }) => giftTotal),
      );
    }, 15_000);

  order({ type: 'open-set', name: mainSet });
  await lives.connect('tiktok');
  order({ type: 'open-set', name: '雑談と罰ゲーム' });
  await lives.connect('youtube', 'kick', 'twitch');
  goOn();
  await everyGiftRan();
  await sleep(1200); // What was heard is on the disk a second later.
  await streamer.crash();
  goOn();
  await allIsWell();

  for (const site of [tiktok, kick, twitch]) site.drop();
  goOn();
  await allIsWell();

  tiktok.signs = 60;
  for (const site of [tiktok, twitch]) site.drop();
  await vi.waitFor(() => expect(told.join()).toContain('レート制限'), 15_000);
  await lives.areLive(3);
  goOn();
  tiktok.signs = 'usual';
  await allIsWell();

  order({ type: 'lose-internet', forMs: 180_000 });
  for (const site of [tiktok, kick, twitch]) site.drop();
  goOn();
  await allIsWell();
  expect(told.filter((line) => line.includes('繋ぎ直せませんでした'))).toEqual([]);
});
