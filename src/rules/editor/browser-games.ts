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
  /** Of rules: what each consists of. `fill`: what it is until the streamer chooses. */
  row?: readonly Readonly<{ type?: string; fill?: string }>[];
}>;

export type GameEffect = Readonly<{
  k: string;
  label: string;
  /** Its group. */
  kind?: string;
  emoji?: string;
  tier?: number;
  /** A picture's address. In older files an emoji. */
  icon?: string;
  /** The same, perhaps with several frames side by side. */
  img?: string;
  imgFrames?: number;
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
    min?: number | null;
    max?: number | null;
    every?: number;
  }>;
  effect?: string;
  label?: string;
  image?: string;
}>;

/**
 * A game's rule as it is stored and changed: a row of the set, or one of the game's own rules. Fields that a newer site
 * knows are carried along.
 */
export type StoredRule = Readonly<{
  trigger: GameTrigger;
  /** What happens in the game. */
  effect: string;
  /** Shown in the game in place of the effect's name. */
  label?: string;
  /** The streamer's own note. */
  note?: string;
  /** How strong the effect is. What is absent is as strong as the game has it. */
  params?: Readonly<Record<string, number>>;
  image?: string;
  /** Played where the game is shown. */
  sound?: Readonly<{ url: string; name: string /** 0 to 100. */; volume: number }>;
  /** Its row in the set. A new rule has none until it is saved. */
  _aid?: number | string;
  /** The row is switched off. */
  _off?: 1;
  /** The row does more than this form can show: it is changed in the set itself. */
  _ro?: unknown;
}>;

export type GameTrigger = Readonly<
  | {
      type: 'gift';
      giftMode: 'specific';
      giftName: string;
      giftId: number | string | null;
      /** Some gifts have one for each region. */
      giftIds: readonly (number | string)[];
      giftImage?: string;
    }
  /** What one gift costs. Null is no bound. */
  | { type: 'coin'; coinMode: 'unit_range'; min: number | null; max: number | null }
  | { type: 'like' | 'follow'; every: number }
>;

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
