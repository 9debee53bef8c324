import type { Platform } from './platforms.ts';
import type { Flag, MyScreenAspect, RouletteWithGifts, Steps, TriggerSettings } from './records.ts';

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

/** One of the streamer's own arrangements of overlays. */
export type WebMyScreen = Readonly<{
  slot: number;
  aspect: MyScreenAspect;
  /** Parts of any kind, also of those that only a newer version knows. */
  items: readonly Readonly<{ kind: string }>[];
}>;

export type WebMyScreens = Readonly<{
  /** The one on stream. */
  activeSlot: number;
  slots: readonly Readonly<{ slot: number; count: number }>[];
}>;

/** The looks that a set has ready for its gift list and smart bar. */
export type WebSlots = Readonly<{
  slots: readonly WebSlot[];
  /** The one that the stream shows. */
  streamSlot: number;
  /** How many there may be. */
  limit: number;
}>;

export type WebSlot = Readonly<{
  /** Its place, from 0. It has no other id. */
  slot: number;
  name: string;
  isStreamSlot: boolean;
}>;

/** A rule as lists show it. `webActionOf` makes it of what the database or the member site has. */
export type WebAction = Readonly<{
  id: number;
  name: string;
  /** The streamer's own note. */
  description: string;
  /** What the rule answers, by name: its gift, else the rule's own name. */
  gift_name: string;
  /** A trigger type, or one of a newer version. */
  triggerType: string;
  triggerData: TriggerSettings;
  /** An address, or a key of the published pictures. */
  image: string | null;
  sound: WebSound | null;
  repeatCount: number;
  delayMs: number;
  intervalMs: number;
  enabled: 0 | 1;
  /** Works as ever, but the stream's gift list leaves it out. */
  listHidden: boolean;
  /** May name a flag that is gone: then the rule has none. */
  flagId: number | null;
  device: string;
  showName: boolean;
  showFirework: boolean;
  /** Absent on a rule from before there were steps. */
  steps?: Steps;
  commands: readonly string[];
}>;

export type WebSound = Readonly<{ url: string; name: string /** 0 to 100. */; volume: number }>;

/** What a save changes of a rule. An absent field keeps what is stored; without an id it is a new rule of the set. */
export type WebActionSave = Readonly<
  Partial<
    Pick<
      WebAction,
      | 'id'
      | 'name'
      | 'description'
      | 'gift_name'
      | 'triggerType'
      | 'triggerData'
      | 'repeatCount'
      | 'delayMs'
      | 'intervalMs'
      | 'enabled'
      | 'device'
      | 'showName'
      | 'showFirework'
      | 'steps'
      | 'commands'
    > & {
      image: string;
      /** Goes before `image`. */
      clearImage: true;
      sound: WebSound;
      /** Goes before `sound`. */
      clearSound: true;
    }
  >
>;

/** A category of rules. The list has them in the order in which overlays show them. */
export type WebFlag = Readonly<Pick<Flag, 'id' | 'name' | 'color'>>;

export type WebRoulette = Readonly<
  Pick<RouletteWithGifts, 'id' | 'name' | 'color' | 'mode' | 'display' | 'items' | 'gifts'>
>;

/** A gift to choose. */
export type PickerGift = Readonly<{
  /** Null on platforms whose gifts are known by name. */
  id?: number | string | null;
  name: string;
  /** Null when no price is on record. */
  coins?: number | null;
  unknownPrice?: boolean;
  /** An address, or empty. */
  img?: string;
  /** Where it is offered, as two capital letters each. Without any it is not tied to regions. */
  regions?: readonly string[];
  /** All ids under which viewers of different regions send it. */
  giftIds?: readonly (number | string)[];
  /** The platform no longer offers it. */
  retired?: boolean;
}>;

/** A game that ready-made sets are for, or one of the ways to play it. */
export type GameCategory = Readonly<{
  id: number;
  /** The game, where this is a way to play it. */
  parent_id?: number | null;
  name: string;
  /** Wide and square pictures. */
  poster_url?: string | null;
  icon_url?: string | null;
  catch_text?: string | null;
  /** What the streamer must have for it, one thing a line. */
  needs_text?: string | null;
  /** Where its rules act: "ゲーム", "リアル" or "組み合わせ". */
  group?: string | null;
}>;

/** A ready-made set of the member site. */
export type SetTemplate = Readonly<{
  id: number;
  name: string;
  category?: Readonly<{ id: number }> | null;
  description?: string | null;
  thumbnail_url?: string | null;
  poster_url?: string | null;
  /** An introduction. Any address may stand here. */
  youtube_url?: string | null;
  has_world?: boolean;
  has_plugins?: boolean;
  /** Date and time. */
  created_at?: string | null;
  /** Not published yet: only those who run the site get it. */
  preview?: boolean;
}>;

/** One of the things that viewers can set off in a game. */
export type GamePreviewItem = Readonly<{
  /** A trigger's kind; a gift unless it says something else. */
  type?: string;
  giftName?: string | null;
  giftId?: number | string | null;
  /** So many likes. */
  every?: number;
  /** What happens. */
  name?: string;
  /** Its picture. */
  fx?: string | null;
}>;

/** A game that steps can send to, as the member site describes it. */
export type SendGame = Readonly<{
  id: string;
  name: string;
  /** "web" for a game in the browser, else it is one on this computer. */
  kind?: string;
  /** It runs as a mod that the program installs. */
  mod?: boolean;
  /** It comes from the creators' store. */
  store?: boolean;
  /** Where the program gets it. */
  downloadUrl?: string;
  /** What the game shows when gifts arrive, and how many more such pictures there are. */
  icons?: readonly Readonly<{ url: string; label: string }>[];
  iconMore?: number;
  /** It runs in the browser, as a source of the streaming software. */
  web?: boolean;
  /** Only those who run the site get it. */
  ownerOnly?: boolean;
  /** What it is, in one line. */
  tagline?: string;
  /** A wide picture. */
  art?: string;
  /** The same for a game from the store. */
  cover?: string;
  /** What it can do. */
  picks?: readonly SendGamePick[];
  /** What its picks are called together. */
  pickLabel?: string;
  amountMax?: number;
  timeMax?: number;
  /** From a former pick to what it is called now. */
  renamed?: Readonly<Record<string, string>>;
  /** The stream needs no other overlays beside it. */
  overlaysOptional?: boolean;
}>;

export type SendGamePick = Readonly<{
  id: string;
  label: string;
  /** A picture. */
  icon?: string;
  group?: string;
  /** How long it lasts in seconds, for one that takes a time. */
  time?: number;
  params?: readonly SendGameParam[];
}>;

export type SendGameParam = Readonly<{
  k: string;
  label: string;
  /** "check" for a box to tick, else a number. */
  type?: string;
  min?: number;
  max?: number;
  step?: number;
  def?: number;
  unit?: string;
}>;
/** What the streamer's lives do now. The member site gives the same page these names. */
export type LiveStatus = {
  /** What the program connects again by itself, after a drop or a restart. */
  returning?: readonly Platform[];
} & (
  | { state: 'disconnected'; connected: readonly { platform: Platform }[] }
  | {
      state: 'connected';
      /** The one whose set runs comes first. */
      connected: readonly { platform: Platform }[];
      /** Its set, by the id that the list of sets has. Null when that one doesn't know it. Both are the same. */
      setId: string | null;
      liveSetId: string | null;
      liveSetName?: string;
      gameMismatch: SetMismatch | null;
    }
);

/** The Minecraft world of another set runs, and commands go there. The ids are this machine's. */
export interface SetMismatch {
  runningSetId: number;
  runningSetName: string;
  actionSetId: number;
  actionSetName: string;
}

/** What the server knows when it sends the page: globals of the page. */
export interface BootSettings {
  /** The streamer's name in realtime commands. */
  __WE_USERNAME: string;
  STUDIO_SITE_ORIGIN: string;
  /** The routes for what the rule window offers of SwitchBot. The member site has them too. */
  __SB_API_BASE: '/api/switchbot' | '/api/web/switchbot';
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
  /** The phone's camera can be streamed with overlays over it. */
  STUDIO_ALT_STAGE: boolean;
  STUDIO_WEB_GAMES: readonly string[];
  /** The account takes part in the site's partner programme, or sees the way into it. */
  STUDIO_PARTNER: boolean;
  STUDIO_PARTNER_ENTRY: boolean;
  /** There are overlays besides the program's own. */
  STUDIO_NEW_OVERLAYS: boolean;
  /** Those that only this account may try out. */
  STUDIO_OVERLAYS_PREVIEW?: readonly string[];
}
