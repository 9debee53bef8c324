import { isKeyOf } from './values.ts';

/** Where a live broadcast can run, and the platform's name as the streamer reads it. */
const LABELS = { tiktok: 'TikTok', youtube: 'YouTube', kick: 'Kick', twitch: 'Twitch' };

export type Platform = keyof typeof LABELS;
export const PLATFORMS = Object.keys(LABELS) as Platform[];

/** Whatever names no other platform means TikTok. */
export function platformOf(value: unknown): Platform {
  return isKeyOf(LABELS, value) ? value : 'tiktok';
}

export function PLATFORM_LABEL(platform: unknown): string {
  return LABELS[platformOf(platform)];
}
