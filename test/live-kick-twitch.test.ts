import { afterEach, expect, test, vi } from 'vitest';
import * as kickMessages from '../practice/kick.ts';
import * as twitchMessages from '../practice/twitch.ts';
import { startStreamer } from './streamer.ts';

const open: { close(): unknown }[] = [];
afterEach(async () => {
  for (const one of open.splice(0)) await one.close();
});

test('live on two sites that drop their lines: what was paid counts once, and nothing is left in the end', async () => {
  const kick = await kickMessages.startPracticeKick();
  const twitch = await twitchMessages.startPracticeTwitch();
  const streamer = await startStreamer({
    hosts: { ...kick.hosts, ...twitch.hosts },
    profile: { ...kick.profile, ...twitch.profile },
  });
  open.push(streamer, kick, twitch);
  const { ask, countOpen } = streamer;
  const openBefore = await countOpen();

  for (const platform of ['kick', 'twitch']) {
    await ask('live/connect', { channelId: '', platform });
    await vi.waitFor(async () => {
      expect(await ask('live/status')).toMatchObject({ connected: expect.arrayContaining([{ platform }]) });
    }, 10_000);
  }
  const mika = { id: 71, name: 'mika' };
  const ren = { id: '72', login: 'ren' };
  const flex = { id: 'flex', name: 'Flex', coins: 10_000 };
  for (const isLast of [false, true]) {
    await vi.waitFor(() => expect([kick.lines, twitch.lines]).toEqual([1, 1]), 15_000);
    kick.send(kickMessages.give(mika, flex));
    twitch.send(twitchMessages.cheer(ren, 300));
    if (isLast) break;
    kick.drop();
    twitch.drop();
  }
  await vi.waitFor(() => {
    expect(streamer.shown).toMatchObject({
      metrics: { 'tiktok.coins': 2 * 10_300 },
      viewerStats: [
        { nickname: 'mika', giftTotal: 2 * flex.coins },
        { nickname: 'ren', giftTotal: 2 * 300 },
      ],
    });
  }, 10_000);

  expect(await ask('live/disconnect', {})).toEqual({ state: 'disconnected', connected: [] });
  await vi.waitFor(() => expect([kick.lines, twitch.lines]).toEqual([0, 0]), 10_000);
  await vi.waitFor(async () => expect(await countOpen()).toBeLessThanOrEqual(openBefore), 10_000);
}, 60_000);
