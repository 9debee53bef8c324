import { afterEach, expect, test, vi } from 'vitest';
import { startPracticeYoutube } from '../practice/youtube.ts';
import { give, say, superChat } from '../practice/youtube-items.ts';
import { cleanUp, closeLater } from './server.ts';
import { startStreamer } from './streamer.ts';

afterEach(cleanUp);

test('a live on YouTube with broken answers: what was paid counts once, and its end ends the connection', async () => {
  const youtube = await startPracticeYoutube();
  const { hosts, profile } = youtube;
  const streamer = await startStreamer({ hosts, profile });
  closeLater(streamer, youtube);
  const { ask, told } = streamer;
  const mika = { id: 'UC-mika', name: 'ミカ' };
  youtube.send(superChat(mika, '￥10,000'));
  // Viewers see YouTube's gifts with their pictures, though nobody has opened the gift picker yet.
  const { data, realtime } = streamer.site;
  data.save('actions', { ...data.rows('actions')[0], trigger_json: { type: 'gift', data: { giftName: 'Cake' } } });
  realtime.emit('sync:poke');
  const cake = expect.objectContaining({ giftName: 'Cake', giftImg: expect.stringContaining('/gift-pictures/') });
  await vi.waitFor(() => expect(streamer.shown?.actions).toContainEqual(cake), 10_000);
  const openBefore = await streamer.countOpen();

  await ask('live/connect', { channelId: '', platform: 'youtube' });
  await streamer.isLive('connected');
  youtube.faults.push('cut');
  youtube.send(superChat(mika, '$5.00'), give(mika, { name: 'Heart', jewels: 10 }, 3), give(mika, { name: 'Comet' }));
  await vi.waitFor(() => {
    expect(streamer.shown).toMatchObject({
      metrics: { 'tiktok.coins': 780 },
      viewerStats: [{ nickname: 'ミカ', giftTotal: 780 }],
    });
  }, 15_000);
  // Of who has only given so far, nothing but the name is known.
  const yui = { id: 'UC-yui', name: 'ゆい' };
  const ranking = (yuiGave: number) => [
    { nickname: 'ミカ', giftTotal: 780 },
    { nickname: 'ゆい', giftTotal: yuiGave },
  ];
  youtube.send(give(yui, { name: 'Heart', jewels: 10 }));
  await vi.waitFor(() => expect(streamer.shown).toMatchObject({ viewerStats: ranking(10) }), 15_000);
  youtube.send(superChat(yui, '￥100'));
  await vi.waitFor(() => expect(streamer.shown).toMatchObject({ viewerStats: ranking(110) }), 15_000);
  expect(told.filter((line) => line.includes('エラー'))).toEqual([expect.stringContaining('⚠️ YouTubeエラー')]);
  // The site's list has the gift from now on.
  await vi.waitFor(async () => {
    const comet = expect.objectContaining({ name: 'Comet', unknownPrice: true });
    expect(await ask('gifts?platform=youtube')).toMatchObject({ gifts: expect.arrayContaining([comet]) });
  }, 10_000);

  youtube.send(say(mika, 'おつかれさま'));
  youtube.endStream();
  await streamer.isLive('disconnected');
  await vi.waitFor(async () => expect(await streamer.countOpen()).toBeLessThanOrEqual(openBefore), 10_000);
  expect(told.at(-1)).toContain('streamEnd');
});
