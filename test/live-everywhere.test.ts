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
import { startStreamer } from './streamer.ts';

const SECONDS = Number(process.env.LIVE_SECONDS) || 0;
/** A line that has held for so long is brought back as often as a new one. */
const HOLD_MS = 31_000;

const open: { close(): unknown }[] = [];
afterEach(async () => {
  for (const one of open.splice(0)) await one.close();
});

vi.setConfig({ testTimeout: 90_000 + SECONDS * 2000 });

test('what was paid counts once on each site, whatever its line does, and nothing is left in the end', async () => {
  const tiktok = await startPracticeTiktok();
  const youtube = await startPracticeYoutube();
  const kick = await kickMessages.startPracticeKick();
  const twitch = await twitchMessages.startPracticeTwitch();
  const streamer = await startStreamer({
    hosts: { ...tiktok.hosts, ...youtube.hosts, ...kick.hosts, ...twitch.hosts },
    signing: tiktok.signing,
    profile: { tiktokId: 'practice', ...youtube.profile, ...kick.profile, ...twitch.profile },
  });
  open.push(streamer, tiktok, youtube, kick, twitch);
  const { ask, countOpen } = streamer;
  const openBefore = await countOpen();

  const confetti = tiktok.gifts.find(({ name }) => name === 'Confetti') ?? expect.fail();
  const onTiktok = { id: '73', handle: 'sora', nickname: 'sora' };
  const onYoutube = { id: 'UC-aoi', name: 'aoi' };
  const onKick = { id: 71, name: 'mika' };
  const onTwitch = { id: '72', login: 'ren' };
  const giveEverywhere = () => {
    kick.send(kickMessages.give(onKick, { id: 'flex', name: 'Flex', coins: 10_000 }));
    youtube.send(youtubeItems.superChat(onYoutube, '$5.00'));
    twitch.send(twitchMessages.cheer(onTwitch, 300));
    tiktok.send(tiktokMessages.give({ from: onTiktok, gift: confetti }));
  };
  const dropEverywhere = () => {
    youtube.faults.push('cut', 500);
    for (const site of [tiktok, kick, twitch]) site.drop();
  };

  const isLiveOn = (count: number) =>
    vi.waitFor(async () => expect(await ask('live/status')).toMatchObject({ connected: { length: count } }), 15_000);
  for (const [index, platform] of ['tiktok', 'youtube', 'kick', 'twitch'].entries()) {
    await ask('live/connect', { channelId: '', platform });
    await isLiveOn(index + 1);
  }
  const end = Date.now() + SECONDS * 1000;
  let rounds = 0;
  for (;;) {
    await vi.waitFor(() => expect([tiktok, kick, twitch].map(({ lines }) => lines)).toEqual([1, 1, 1]), 15_000);
    await isLiveOn(4);
    if (SECONDS > 0) await sleep(HOLD_MS);
    giveEverywhere();
    rounds++;
    if (rounds > 1 && Date.now() >= end) break;
    dropEverywhere();
  }
  await vi.waitFor(() => {
    expect(streamer.shown).toMatchObject({
      metrics: { 'tiktok.coins': rounds * 11_150 },
      viewerStats: [
        { nickname: 'mika', giftTotal: rounds * 10_000 },
        { nickname: 'aoi', giftTotal: rounds * 750 },
        { nickname: 'ren', giftTotal: rounds * 300 },
        { nickname: 'sora', giftTotal: rounds * 100 },
      ],
    });
  }, 15_000);
  // Whoever reads the log sees that the live goes on.
  expect(streamer.told.filter((line) => line.startsWith('[kick] 繋がりました'))).toHaveLength(rounds);

  expect(await ask('live/disconnect', {})).toEqual({ state: 'disconnected', connected: [] });
  await vi.waitFor(() => expect([tiktok, kick, twitch].map(({ lines }) => lines)).toEqual([0, 0, 0]), 10_000);
  await vi.waitFor(async () => expect(await countOpen()).toBeLessThanOrEqual(openBefore), 10_000);
});
