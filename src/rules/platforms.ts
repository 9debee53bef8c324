/** Where a live broadcast can run. */
export type Platform = 'tiktok' | 'youtube' | 'kick' | 'twitch';

/** Whatever names no other platform means TikTok. */
export function platformOf(value: unknown): Platform {
  return value === 'youtube' || value === 'kick' || value === 'twitch' ? value : 'tiktok';
}

/** The platform's name as the streamer reads it. Events that name none are TikTok's. */
export function PLATFORM_LABEL(platform: unknown): string {
  switch (platform) {
    case 'youtube':
      return 'YouTube';
    case 'kick':
      return 'Kick';
    case 'twitch':
      return 'Twitch';
    default:
      return 'TikTok';
  }
}
