import { asRecord, clamp, colorOr } from '../values.ts';
import { THEME_IDS } from './themes.ts';

/**
 * The looks of a set's gift list and smart bar, and of the rankings, as one flat record. The table below names every
 * setting; whatever comes in, from the editor, a share code, the member site or an older version, leaves with every
 * setting there and valid.
 */

type Fields = Readonly<Record<string, unknown>>;

/** One row of the table. */
type Setting = { key: string } & (
  | { type: 'bool'; def: boolean }
  | { type: 'int' | 'float'; def: number; min: number; max: number }
  /** "#rrggbb" */
  | { type: 'color'; def: string }
  | { type: 'enum'; def: string; values: readonly string[] }
  /** A text that is never empty, or null. */
  | { type: 'nstr'; def: null }
  /** Some of the values, each once, in the streamer's order. */
  | { type: 'idlist'; def: null; values: readonly string[] }
) & {
    /** The setting whose value stands in as long as this one was never stored. */
    mirror?: string;
  };

const RANK_LAYOUTS = ['list', 'slim', 'podium', 'tier', 'bar'] as const;

export const GIFT_LIST = [
  { key: 'theme', type: 'enum', def: 'classic', values: ['classic'] },
  { key: 'colorTheme', type: 'enum', def: 'standard', values: THEME_IDS },
  // Cells, in pixels.
  { key: 'itemsPerRow', type: 'int', def: 9, min: 1, max: 20 },
  { key: 'itemWidth', type: 'int', def: 150, min: 60, max: 400 },
  { key: 'itemHeight', type: 'int', def: 72, min: 20, max: 400 },
  { key: 'itemGap', type: 'int', def: 1, min: 0, max: 40 },
  { key: 'itemBorderRadius', type: 'int', def: 0, min: 0, max: 40 },
  // The rule's picture: its size as a multiple of the cell's height, its shift in percent of its own size.
  { key: 'actionImageEnabled', type: 'bool', def: true },
  { key: 'actionImageScale', type: 'float', def: 0.95, min: 0.1, max: 3 },
  { key: 'actionImageOffsetX', type: 'int', def: -23, min: -100, max: 100 },
  { key: 'actionImageOffsetY', type: 'int', def: 9, min: -100, max: 100 },
  { key: 'hideActionImageOverflow', type: 'bool', def: true },
  { key: 'showFunctionName', type: 'bool', def: true },
  { key: 'nameColor', type: 'color', def: '#ffffff' },
  // In tenths of the cell's height.
  { key: 'fontSizePercent', type: 'float', def: 2, min: 0.5, max: 20 },
  { key: 'giftBorderEnabled', type: 'bool', def: true },
  { key: 'giftBorderColor', type: 'color', def: '#2563eb' },
  { key: 'cellBgOpacity', type: 'int', def: 100, min: 0, max: 100 },
  { key: 'giftImgBorderEnabled', type: 'bool', def: false },
  { key: 'giftImgBorderColor', type: 'color', def: '#ffffff' },
  { key: 'giftImgBorderWidth', type: 'float', def: 1, min: 0, max: 2 },
  { key: 'actImgBorderEnabled', type: 'bool', def: false },
  { key: 'actImgBorderColor', type: 'color', def: '#ffffff' },
  { key: 'actImgBorderWidth', type: 'float', def: 1, min: 0, max: 2 },
  { key: 'expandLastItem', type: 'bool', def: true },
  // Only the first rule of each gift is listed.
  { key: 'hideRepeats', type: 'bool', def: false },
  { key: 'rowsPerPage', type: 'int', def: 3, min: 1, max: 10 },
  {
    key: 'pageTransition',
    type: 'enum',
    def: 'slide',
    values: ['slide', 'slide-up', 'fade', 'slide-fade', 'zoom', 'flip', 'none'],
  },
  { key: 'pageDurationSec', type: 'int', def: 8, min: 2, max: 60 },
  {
    key: 'fontFamily',
    type: 'enum',
    def: 'default',
    values: ['default', 'mplus1p', 'mplus1pblack', 'rounded', 'serif', 'mono', 'pixel10', 'pixel12'],
  },
  { key: 'textOutlineEnabled', type: 'bool', def: false },
  { key: 'textOutlineColor', type: 'color', def: '#000000' },
  { key: 'textOutlineWidth', type: 'float', def: 2, min: 0.5, max: 6 },
  { key: 'cellLayout', type: 'enum', def: 'overlap', values: ['overlap', 'side'] },
  { key: 'sideReverse', type: 'bool', def: false },
  { key: 'sideGap', type: 'int', def: 8, min: 0, max: 60 },
  // In pixels. Below -50 the name moves above the picture.
  { key: 'nameOffsetY', type: 'int', def: 0, min: -100, max: 50 },
  { key: 'bgEnabled', type: 'bool', def: false },
  { key: 'bgUrl', type: 'nstr', def: null },
  { key: 'bgType', type: 'enum', def: 'image', values: ['image', 'video'] },
  { key: 'bgFit', type: 'enum', def: 'cover', values: ['cover', 'contain'] },
  { key: 'bgOpacity', type: 'int', def: 100, min: 10, max: 100 },
  // Plain pages, pages by flag, or two columns beside a portrait picture.
  { key: 'layout', type: 'enum', def: 'list', values: ['list', 'flag-rotation', 'split-lr'] },
  { key: 'flagFrameColor', type: 'bool', def: false },
  { key: 'flagTag', type: 'bool', def: false },
  { key: 'flagProgress', type: 'bool', def: false },
  // The band above the list that names who sent a gift.
  { key: 'giftFeedEnabled', type: 'bool', def: false },
  // The two columns, all in percent.
  { key: 'splitTop', type: 'int', def: 30, min: 0, max: 100 },
  { key: 'splitScale', type: 'int', def: 100, min: 60, max: 180 },
  { key: 'splitWidth', type: 'int', def: 80, min: 60, max: 140 },
  { key: 'splitOpacity', type: 'int', def: 55, min: 0, max: 90 },
  { key: 'splitFontSize', type: 'int', def: 100, min: 50, max: 200 },
] as const satisfies readonly Setting[];

const SMART_BAR = [
  { key: 'barBgColor', type: 'color', def: '#08080c' },
  { key: 'barBgOpacity', type: 'int', def: 72, min: 0, max: 100 },
  { key: 'barHeight', type: 'int', def: 150, min: 50, max: 400 },
  { key: 'barFontScale', type: 'int', def: 100, min: 50, max: 200 },
  { key: 'barIconScale', type: 'int', def: 100, min: 50, max: 200 },
  { key: 'winGoal', type: 'int', def: 5, min: -9999, max: 9999 },
  // Older switches, from before `smartbarItems`.
  { key: 'showUptime', type: 'bool', def: true },
  { key: 'showFollows', type: 'bool', def: true },
  { key: 'showCoins', type: 'bool', def: true },
  { key: 'showLikes', type: 'bool', def: true },
  { key: 'showSize', type: 'bool', def: true },
  { key: 'showWin', type: 'bool', def: true },
  { key: 'winShowGoal', type: 'bool', def: true },
  { key: 'barTheme', type: 'enum', def: 'standard', values: THEME_IDS },
  {
    key: 'smartbarItems',
    type: 'idlist',
    def: null,
    values: ['uptime', 'follows', 'coins', 'likes', 'size', 'win', 'climbProgress'],
  },
] as const satisfies readonly Setting[];

/** One ranking. Widths and spaces in pixels, opacities from 0 to 1. */
export const RANKING = [
  { key: 'rankEnabled', type: 'bool', def: true },
  { key: 'rankTitle', type: 'nstr', def: null },
  { key: 'rankCount', type: 'int', def: 6, min: 1, max: 12 },
  { key: 'rankWidth', type: 'int', def: 320, min: 240, max: 480 },
  { key: 'rankRowColor', type: 'color', def: '#3a3a3a' },
  { key: 'rankRowOpacity', type: 'float', def: 0.85, min: 0, max: 1 },
  { key: 'rankTextColor', type: 'color', def: '#ffffff' },
  { key: 'rankBorderWidth', type: 'int', def: 2, min: 0, max: 6 },
  { key: 'rankRowPad', type: 'int', def: 8, min: 4, max: 16 },
  { key: 'rankRadius', type: 'int', def: 8, min: 0, max: 16 },
  { key: 'rankOpacity', type: 'float', def: 1, min: 0.3, max: 1 },
  { key: 'rankShowAvatar', type: 'bool', def: true },
  { key: 'rankShowNumber', type: 'bool', def: true },
  { key: 'rankLayout', type: 'enum', def: 'bar', values: RANK_LAYOUTS },
  { key: 'rankTheme', type: 'enum', def: 'standard', values: THEME_IDS },
  { key: 'rankShowGauge', type: 'bool', def: true },
] as const satisfies readonly Setting[];

const SET_SPEC: readonly Setting[] = [...GIFT_LIST, ...SMART_BAR];

/** Every setting, in the order in which a record lists them. */
export const SPEC: readonly Setting[] = [
  ...SET_SPEC,
  ...RANKING,
  ...RANKING.map((row) => ({ ...row, key: row.key.replace('rank', 'rankLike'), mirror: row.key })),
  ...RANKING.map((row) => ({ ...row, key: row.key.replace('rank', 'rankComment') })),
];

/** The settings of one ranking, as a ranking page gets them. */
export const RANK_ACCOUNT_KEYS = RANKING.map((row) => row.key);

type ValueOf<Row extends Setting> = Row extends { type: 'bool' }
  ? boolean
  : Row extends { type: 'int' | 'float' }
    ? number
    : Row extends { type: 'color' }
      ? string
      : Row extends { type: 'enum' }
        ? Row['values'][number]
        : Row extends { type: 'idlist' }
          ? readonly Row['values'][number][]
          : string | null;

type Settings<Rows extends readonly Setting[]> = { [Row in Rows[number] as Row['key']]: ValueOf<Row> };

export type RankingSettings = Settings<typeof RANKING>;

/** The set form, which each of a set's overlay slots stores: all but the rankings. */
export type OverlaySettings = Readonly<Settings<typeof GIFT_LIST> & Settings<typeof SMART_BAR>>;

/** The full form: also the gift, like and comment ranking. */
export type FullOverlaySettings = OverlaySettings &
  Readonly<
    RankingSettings & {
      [Key in keyof RankingSettings as Key extends `rank${infer End}`
        ? `rankLike${End}` | `rankComment${End}`
        : never]: RankingSettings[Key];
    }
  >;

export function normalizeOverlaySettings(raw: unknown): FullOverlaySettings {
  return normalize(SPEC, raw) as FullOverlaySettings;
}

export function normalizeSetSettings(raw: unknown): OverlaySettings {
  return normalize(SET_SPEC, raw) as OverlaySettings;
}

function normalize(spec: readonly Setting[], raw: unknown): Fields {
  const source = applyLegacyMigrations(asRecord(raw));
  return Object.fromEntries(
    spec.map((row) => {
      const stored = source[row.key] === undefined && row.mirror ? source[row.mirror] : source[row.key];
      const value = stored === undefined ? row.def : settingOf(row, stored);
      return [row.key, row.key === 'smartbarItems' ? (value ?? itemsFromSwitches(source)) : value];
    }),
  );
}

/** A stored value as its row of the table wants it, or the default when it can't be read that way. */
export function settingOf(row: Setting, stored: unknown): unknown {
  switch (row.type) {
    case 'bool':
      // Every text but the empty one is true, "false" too: stored records rely on it.
      return Boolean(stored);
    case 'int':
    case 'float': {
      const number = numberOf(stored);
      if (!Number.isFinite(number)) return row.def;
      return clamp(row.type === 'int' ? Math.round(number) : number, row.min, row.max);
    }
    case 'color':
      return colorOr(stored, row.def);
    case 'enum':
      return row.values.find((value) => value === stored) ?? row.def;
    case 'idlist':
      return Array.isArray(stored) ? [...new Set(stored)].filter((id) => row.values.includes(id)) : row.def;
    case 'nstr':
      return typeof stored === 'string' && stored ? stored : row.def;
  }
}

/** Null is 0, which gives the smallest allowed value: stored records rely on it. */
function numberOf(stored: unknown): number {
  return typeof stored === 'object' && stored !== null ? Number.NaN : Number(stored);
}

/** What showed each number of the smart bar before its items were a list. */
export const SMARTBAR_SHOW_KEY = {
  uptime: 'showUptime',
  follows: 'showFollows',
  coins: 'showCoins',
  likes: 'showLikes',
  size: 'showSize',
  win: 'showWin',
} as const;

/** The smart bar of a record from before its items were a list. */
function itemsFromSwitches(source: Fields): string[] {
  return Object.entries(SMARTBAR_SHOW_KEY)
    .filter(([, key]) => source[key] === undefined || source[key])
    .map(([item]) => item);
}

const LEGACY_GIFT_BORDER_HEX = new Map<unknown, string>([
  ['blue', '#2563eb'],
  ['red', '#ef4444'],
  ['green', '#22c55e'],
  ['none', '#2563eb'],
]);

/** Colours were once stored by name, the text's under another key. A colour in today's form wins over them. */
function applyLegacyMigrations(source: Fields): Fields {
  const { functionNameColor, giftBorderColor } = source;
  let result = source;
  if (typeof functionNameColor === 'string' && !colorOr(source.nameColor, null)) {
    result = {
      ...(functionNameColor === 'white-black' && { textOutlineEnabled: true }),
      ...result,
      nameColor: functionNameColor === 'black' ? '#000000' : '#ffffff',
    };
  }
  const borderHex = LEGACY_GIFT_BORDER_HEX.get(giftBorderColor);
  if (borderHex) {
    result = {
      ...(giftBorderColor === 'none' && { giftBorderEnabled: false }),
      ...result,
      giftBorderColor: borderHex,
    };
  }
  return result;
}

const LATER_KEYS = [
  'colorTheme',
  'splitTop',
  'splitScale',
  'splitWidth',
  'splitOpacity',
  'splitFontSize',
  'winShowGoal',
  'barTheme',
] as const;

/** What a new slot starts from. Pages get it as it is, and know it without the settings that came later. */
export const DEFAULT_OVERLAY_SETTINGS = Object.fromEntries(
  Object.entries(normalizeSetSettings({})).filter(([key]) => !LATER_KEYS.some((later) => later === key)),
) as Omit<OverlaySettings, (typeof LATER_KEYS)[number]>;
