import { afterEach, expect, test, vi } from 'vitest';
import { startPracticeTiktok } from '../practice/tiktok.ts';
import { give } from '../practice/tiktok-messages.ts';
import { cleanUp, closeLater } from './server.ts';
import { startStreamer } from './streamer.ts';

afterEach(cleanUp);

const DROPS = 5;

test('a live with five dropped lines: every gift counts once, and nothing is left of it in the end', async () => {
  const tiktok = await startPracticeTiktok();
  const streamer = await startStreamer(tiktok);
  closeLater(streamer, tiktok);
  const { ask, countOpen, game, isLive } = streamer;
  const openBefore = await countOpen();

  const connect = async () => {
    const answer = await ask('live/connect', { channelId: '@Practice', platform: 'tiktok' });
    expect(answer).toEqual({ state: 'connecting' });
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
    expect(streamer.shown).toMatchObject({
      metrics: { 'tiktok.coins': count * rose.coins + DROPS * confetti.coins },
      viewerStats: [
        { nickname: 'れん', giftTotal: DROPS * confetti.coins },
        { nickname: 'ミカ', giftTotal: count * rose.coins },
      ],
    });
  }, 10_000);
  // One live, whatever happened to the line.
  expect(streamer.told.filter((line) => line.includes('リセットしました'))).toHaveLength(2);

  expect(await ask('live/disconnect', {})).toEqual({ state: 'disconnected', connected: [] });
  await vi.waitFor(() => expect(tiktok.lines).toBe(0), 10_000);
  // Each of the six connections could have left something.
  await vi.waitFor(async () => expect(await countOpen()).toBeLessThanOrEqual(openBefore), 10_000);
});
