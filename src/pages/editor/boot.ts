/** The page's boot settings: what the server knows when it sends the page. Nobody else reads them. */

interface BootSettings {
  /** The streamer's name in realtime commands. */
  __WE_USERNAME: string;
  STUDIO_SITE_ORIGIN: string;
  STUDIO_ME: { email: string; tiktokId: string; avatarUrl: string };
  /** Two capital letters, or empty. */
  STUDIO_GIFT_REGION: string;
  /** Which features the account has. */
  STUDIO_ALT_PLATFORM: boolean;
  STUDIO_KICK: boolean;
  STUDIO_TWITCH: boolean;
  STUDIO_GAME_SEND: boolean;
  STUDIO_PAVLOK: boolean;
  STUDIO_MOBILE_TAB: boolean;
  STUDIO_WEB_GAMES: readonly string[];
}

export const boot = window as unknown as Readonly<BootSettings>;
