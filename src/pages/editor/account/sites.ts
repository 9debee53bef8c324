import { PLATFORM_LABEL, PLATFORMS, type Platform } from '../../../rules/platforms.ts';
import { boot } from '../boot.ts';
import type { IconName } from '../ui/index.ts';

interface Site {
  name: string;
  logo: IconName;
  /** Of its logo. On the page's dark ground TikTok's own red would look like a warning. */
  colour: string;
}

/** Where the streamer can be live, in the order in which the sites stand and are connected. */
export const SITES: Readonly<Record<Platform, Site>> = {
  tiktok: { name: PLATFORM_LABEL('tiktok'), logo: 'tiktok', colour: '#ffffff' },
  youtube: { name: PLATFORM_LABEL('youtube'), logo: 'youtube', colour: '#ff3b30' },
  kick: { name: PLATFORM_LABEL('kick'), logo: 'kick', colour: '#53fc18' },
  twitch: { name: PLATFORM_LABEL('twitch'), logo: 'twitch', colour: '#c77dff' },
};

const IS_OFFERED: Readonly<Record<Platform, boolean>> = {
  tiktok: true,
  youtube: boot.STUDIO_ALT_PLATFORM,
  kick: boot.STUDIO_KICK,
  twitch: boot.STUDIO_TWITCH,
};

/** Those that the account may use. */
export const offeredSites = PLATFORMS.filter((site) => IS_OFFERED[site]);
