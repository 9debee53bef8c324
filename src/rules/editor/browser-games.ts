import type { SendGameParam } from './games.ts';

/** What the member site's browser games say about themselves, and what is stored for them. */

/** A game's own file. Any part may be missing. */
export type GameDeclaration = Readonly<{
  name?: string;
  settings?: readonly GameField[];
  /** What viewers can set off. */
  effects?: readonly GameEffect[];
  /** The two sides that effects are on. */
  groups?: readonly EffectGroup[];
  tierLabels?: readonly string[];
  triggers?: readonly string[];
  /** The game shows what each gift does, and the site's gift list has settings of its own for that. */
  giftList?: boolean;
  /** What those settings are in this game until the streamer changes them. */
  giftListDef?: Readonly<Record<string, unknown>>;
  /** In pixels. */
  screen?: Readonly<{ w?: number; h?: number }>;
  /** A picture of the running game. */
  preview?: string;
}>;

/** One setting. What its value may be depends on its type; types that this program doesn't know are left alone. */
export type GameField = Readonly<{
  k?: string;
  type?: string;
  label?: string;
  note?: string;
  def?: unknown;
  min?: number;
  max?: number;
  unit?: string;
  options?: readonly Readonly<{ v: unknown; label: string }>[];
  /** Those with the same one stand together. */
  group?: string;
  /** Keys that the game names in advance. */
  toggles?: readonly Readonly<{ k: string; label: string }>[];
}>;

export type GameEffect = Readonly<{
  k: string;
  label: string;
  /** Its group. */
  kind?: string;
  emoji?: string;
  tier?: number;
  /** A picture's address. */
  icon?: string;
  short?: string;
  desc?: string;
  /** What a rule can say about it. */
  params?: readonly SendGameParam[];
}>;

export type EffectGroup = Readonly<{ k: string; label?: string; mark?: string }>;

/** What sets off what in a game, as its gift list shows it. */
export type GameRule = Readonly<{
  trigger?: Readonly<{
    type?: string;
    giftName?: string;
    giftImage?: string;
    giftIds?: readonly (string | number)[];
    min?: number;
    max?: number | null;
    every?: number;
  }>;
  effect?: string;
  label?: string;
  image?: string;
}>;

/** A game's settings by their keys. They are always stored whole. */
export type GameValues = Readonly<Record<string, unknown>>;

/** The counter game's number. Its corrections go to the set in use, which may be another than the open one. */
export type CounterNumber = Readonly<{
  value: number;
  start: number;
  setId: number | string;
  setName?: string;
  usingSetId?: number | string | null;
  usingSetName?: string;
  /** How many of its screens are open. */
  screens?: number;
}>;
