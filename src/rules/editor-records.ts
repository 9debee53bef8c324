import type { Action } from './records.ts';

/** What the editor's page gets from the local server, whether the database or the member site answers. */

/** A set as the list of sets shows it. Fields may be missing: the member site and the database know different ones. */
export type WebSet = Readonly<{
  /** The member site's, or the database's while the program works without it. */
  id: number;
  name: string;
  /** Pinned by the streamer. */
  favorite?: boolean;
  /** The one that this program works on. */
  active?: boolean;
  /** The one that the stream's screens and games use now. */
  using?: boolean;
  categoryName?: string | null;
  templateName?: string | null;
  /** A square picture of the game. */
  categoryIconUrl?: string | null;
  /** A wide picture of the game. */
  thumbUrl?: string;
  gameName?: string;
  /** Browser games that the set's steps name, in order of first use. */
  webGames?: readonly string[];
  /** "real" for a project of the real world. */
  listTab?: string;
  sourceTemplateId?: number | string | null;
  /** Date and time; without a zone it is this machine's. */
  updatedAt?: string;
  usedAt?: string;
  actionCount: number;
  /** The set's first rules. */
  icons?: readonly WebSetIcon[];
}>;

export type WebSetIcon = Readonly<{
  /** The trigger's kind. */
  type?: string;
  /** The rule's name. */
  name?: string;
  giftName?: string | null;
  giftId?: number | string | null;
}>;

/** A rule as the list of the open set's rules shows it. */
export type WebAction = Readonly<
  Pick<
    Action,
    | 'id'
    | 'name'
    | 'triggerType'
    | 'triggerData'
    | 'actionImage'
    | 'audio'
    | 'repeatCount'
    | 'intervalMs'
    | 'delayMs'
    | 'device'
    | 'description'
    | 'flagId'
    | 'showName'
    | 'showFirework'
    | 'listHidden'
    | 'steps'
  > & {
    /** Absent on a rule that is on. The member site writes 1 and 0. */
    enabled?: boolean | 0 | 1;
  }
>;

/** What the server knows when it sends the page: globals of the page. */
export interface BootSettings {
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
