/** Games and their ready-made sets, as the member site describes them to the editor's page. */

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

/** A game for several players. The streamer opens a room for them in a window, which runs at a place of its own. */
export type MultiGame = Readonly<{
  id: string;
  name: string;
  url: string;
  desc?: string;
  /** A wide picture. */
  cover?: string;
  /** Viewers reach into it, too: it has sets. */
  sets?: boolean;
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
