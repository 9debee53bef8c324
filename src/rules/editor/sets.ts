import type { MyScreenAspect } from '../records.ts';

/** What the editor's page gets of the streamer's sets, whether the database or the member site answers. */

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
