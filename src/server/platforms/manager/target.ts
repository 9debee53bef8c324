import { kickNameOf, twitchNameOf, wrongInTwitchName } from '../../../rules/live/channel-name.ts';
import { wrongInTiktokId } from '../../../rules/live/tiktok-id.ts';
import { normalizeTiktokId } from '../../../rules/matching/trigger-match.ts';
import type { Platform } from '../../../rules/platforms.ts';
import { guard } from '../../lib/guard.ts';
import type { Services } from '../../services.ts';
import type { LiveConnection } from '../live-connection.ts';
import { createTikTokConnection } from '../tiktok/index.ts';

/** The account's names on the platforms. */
export interface AccountNames {
  tiktokId: string;
  youtubeChannelId: string;
  kickChannel: string;
  kickRooms: { channelId: number; chatroomId: number } | null;
  twitchChannel: string;
}

/**
 * Makes a connection that isn't open yet. `onLog` takes lines for the streamer, for as long as it is open. `isGood`: all is
 * well, or well again.
 */
export type Connector = (
  account: AccountNames,
  onLog: (line: string, isGood?: boolean) => void,
  services: Pick<Services, 'config' | 'db' | 'giftCatalog' | 'live' | 'log'>,
) => Promise<LiveConnection>;

export type Connectors = { readonly [P in Platform]?: Connector };

/** What a platform needs is loaded when it is first connected: most streamers have one or two. */
export const CONNECTORS: Connectors = {
  tiktok: ({ tiktokId }, _, services) => createTikTokConnection(normalizeTiktokId(tiktokId), services),
  async youtube({ youtubeChannelId }, onLog, { db, giftCatalog, live, log }) {
    const { createYouTubeConnection } = await import('../youtube/index.ts');
    return createYouTubeConnection(youtubeChannelId, {
      gifts: giftCatalog.youTubeCatalog(),
      soFar: live.readChat,
      onLog,
      onUnknownGift: (name, assetKey, image) => giftCatalog.contributeYouTubeGift({ name, assetKey, image }),
      onViewerKnown: (name, id) => guard(log, 'live', () => db.joinViewer(name, id)),
    });
  },
  async kick({ kickChannel, kickRooms: rooms }, onLog, { config }) {
    const { createKickConnection } = await import('../kick/index.ts');
    return createKickConnection(kickChannel, { rooms, pusherKey: config.KICK_PUSHER_KEY, onLog });
  },
  async twitch({ twitchChannel }, onLog) {
    const { createTwitchConnection } = await import('../twitch/index.ts');
    return createTwitchConnection(twitchNameOf(twitchChannel), { onLog });
  },
};

/** How messages name what is connected: the same channel the same way, however it was typed. */
export function targetLabel(platform: Platform, account: AccountNames): string {
  switch (platform) {
    case 'youtube':
      return account.youtubeChannelId;
    case 'kick':
      return kickNameOf(account.kickChannel);
    case 'twitch':
      return twitchNameOf(account.twitchChannel);
    case 'tiktok':
      return `@${normalizeTiktokId(account.tiktokId)}`;
  }
}

/** What the streamer has to enter before the platform can be connected; empty when nothing is missing. */
export function missingEntry(platform: Platform, account: AccountNames): string {
  switch (platform) {
    case 'youtube':
      return account.youtubeChannelId ? '' : '❌ YouTube のチャンネルIDが未設定です。「設定」から入力してください';
    case 'kick':
      if (!account.kickChannel) return '❌ Kick のチャンネル名が未設定です。「設定」から入力してください';
      return account.kickRooms ? '' : '❌ Kick のチャンネルをまだ確認できていません。「設定」で保存し直してください';
    case 'twitch': {
      const wrong = wrongInTwitchName(account.twitchChannel);
      return wrong && `❌ ${wrong}`;
    }
    case 'tiktok': {
      const id = normalizeTiktokId(account.tiktokId);
      if (!id) return '❌ TikTok ID が未設定です。「設定」から入力してください';
      const wrong = wrongInTiktokId(id);
      return wrong && `❌ ${wrong}`;
    }
  }
}
