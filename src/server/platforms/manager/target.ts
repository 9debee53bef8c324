import type { Platform } from '../../../rules/platforms.ts';
import { normalizeTiktokId } from '../../../rules/tiktok-id.ts';
import type { LiveConnection } from '../live-connection.ts';
import { createTikTokConnection } from '../tiktok/index.ts';

/** The account's names on the platforms. */
export interface AccountNames {
  tiktokId: string;
  youtubeChannelId: string;
  kickChannel: string;
  kickRooms: object | null;
  twitchChannel: string;
}

/** By platform, what makes a connection that isn't open yet. */
export type Connectors = { readonly [P in Platform]?: (account: AccountNames) => Promise<LiveConnection> };

export const CONNECTORS: Connectors = {
  tiktok: ({ tiktokId }) => createTikTokConnection(normalizeTiktokId(tiktokId)),
};

/** How messages name what is connected. */
export function targetLabel(platform: Platform, account: AccountNames): string {
  switch (platform) {
    case 'youtube':
      return account.youtubeChannelId;
    case 'kick':
      return account.kickChannel;
    case 'twitch':
      return account.twitchChannel;
    case 'tiktok':
      return `@${normalizeTiktokId(account.tiktokId)}`;
  }
}

/** What the streamer has to enter before the platform can be connected; empty when nothing is missing. */
export function missingEntry(platform: Platform, account: AccountNames): string {
  switch (platform) {
    case 'youtube':
      return account.youtubeChannelId ? '' : '❌ YouTube のチャンネルIDが未設定です。アカウント欄から入力してください';
    case 'kick':
      if (!account.kickChannel) return '❌ Kick のチャンネル名が未設定です。アカウント欄から入力してください';
      return account.kickRooms
        ? ''
        : '❌ Kick のチャンネルをまだ確認できていません。サイトのアカウント欄で保存し直してください';
    case 'twitch':
      return '';
    case 'tiktok':
      return normalizeTiktokId(account.tiktokId)
        ? ''
        : '❌ TikTok ID が未設定です。画面上部の「配信設定」から入力してください';
  }
}
