import type { Express } from 'express';
import { normalizeTiktokId } from '../../../src/rules/matching/trigger-match.ts';
import { BAD_TARGET_MESSAGE, parseTarget, VIDEO_URL_MESSAGE } from '../../../src/server/platforms/youtube/channel.ts';
import { DEFAULT_INTERVAL, INTERVALS } from '../../../src/server/platforms/youtube/data-api.ts';
import { DEFAULT_READER, readerList } from '../../../src/server/platforms/youtube/index.ts';
import { KICK_PROFILE } from '../../kick.ts';
import { isForGuest } from '../data/asking.ts';
import type { StreamerData } from '../data/streamer-data.ts';

/** The streamer's names on the platforms, and how YouTube is read. */
export function mountProfile(app: Express, data: StreamerData): void {
  app.get('/api/web/profile', (_request, response) => {
    const {
      tiktokId = '',
      minecraftUsername = '',
      kickChannel = '',
      kickRooms,
      twitchChannel = '',
    } = data.account('profile');
    const names = { tiktokId, minecraftUsername, kickChannel, kickReady: Boolean(kickRooms), twitchChannel };
    response.json({ ...names, ...(isForGuest() && { anon: true }) });
  });

  app.post('/api/web/profile', ({ body }, response) => {
    const { tiktokId, minecraftUsername, kickChannel, twitchChannel } = body;
    const slug = nameIn(kickChannel);
    // Only the practice channel has rooms here.
    const isFound = slug === KICK_PROFILE.kickChannel;
    data.saveAccount('profile', {
      ...data.account('profile'),
      ...(tiktokId !== undefined && { tiktokId: normalizeTiktokId(tiktokId) }),
      ...(minecraftUsername !== undefined && { minecraftUsername }),
      ...(twitchChannel !== undefined && { twitchChannel: nameIn(twitchChannel) }),
      ...(kickChannel !== undefined && { kickChannel: slug, kickRooms: isFound ? KICK_PROFILE.kickRooms : null }),
    });
    const message = `Kick のチャンネル「${slug}」が見つかりませんでした`;
    const kick = isFound || !slug ? { ok: true, slug } : { ok: false, slug, message };
    response.json({ ok: true, ...(kickChannel !== undefined && { kick }) });
  });

  const youtube = () => ({
    reader: DEFAULT_READER,
    pollInterval: DEFAULT_INTERVAL,
    hasKey: false,
    ...data.account('youtube'),
  });
  const channelId = () => data.account('profile').youtubeChannelId ?? '';

  app.get('/api/live/youtube/config', (_request, response) => {
    response.json({ ...youtube(), channelId: channelId(), readers: readerList(), intervals: INTERVALS });
  });

  app.post('/api/live/youtube/config', ({ body }, response) => {
    const typed = String(body.channelId ?? '').trim();
    const target = parseTarget(typed);
    if (typed && (!target || target.kind === 'video')) {
      response.status(400).json({ ok: false, message: target ? VIDEO_URL_MESSAGE : BAD_TARGET_MESSAGE });
      return;
    }
    const { reader, pollInterval, hasKey } = youtube();
    data.saveAccount('profile', { ...data.account('profile'), youtubeChannelId: target?.value ?? '' });
    data.saveAccount('youtube', {
      reader: body.reader ?? reader,
      pollInterval: body.pollInterval ?? pollInterval,
      hasKey: hasKey || Boolean(body.apiKey),
    });
    response.json({ ok: true, channelId: channelId(), ...youtube() });
  });
}

/** A channel's address will do for its name. */
function nameIn(typed: unknown): string {
  return String(typed ?? '')
    .trim()
    .replace(/\/+$/, '')
    .replace(/^.*[/@#]/, '')
    .toLowerCase();
}
