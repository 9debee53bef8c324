/** Where a live broadcast can run, and the platform's name as the streamer reads it. */
const LABELS = { tiktok: 'TikTok', youtube: 'YouTube', kick: 'Kick', twitch: 'Twitch' };

export type Platform = keyof typeof LABELS;

/** Whatever names no other platform means TikTok. */
export function platformOf(value: unknown): Platform {
  return typeof value === 'string' && Object.hasOwn(LABELS, value) ? (value as Platform) : 'tiktok';
}

export function PLATFORM_LABEL(platform: unknown): string {
  return LABELS[platformOf(platform)];
}
