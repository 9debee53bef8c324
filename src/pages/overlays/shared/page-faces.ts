import type { OverlayFeed, OverlayGift } from '../../../rules/overlay/overlay-feed.ts';
import type {
  GiftMultiplier,
  LocalOverlayPayload,
  MetricsSnapshot,
  OverlayAction,
  RankingMetric,
  RankingViewer,
  RouletteBoard,
} from '../../../rules/overlay/overlay-payload.ts';
import type { OverlaySettings, RankingSettings } from '../../../rules/overlay/overlay-settings.ts';
import type { SamplePeople } from '../../../rules/overlay/sample-people.ts';
import type { MyScreenAspect } from '../../../rules/records.ts';
import type { Box } from '../my-screen/arrange.ts';
import type { EditorOptions, Layout, LayoutEditor } from '../my-screen/editor/layout-editor.ts';
import type { LookOnlyOptions } from '../my-screen/editor/look-only.ts';
import type { AddressOf } from '../my-screen/kinds.ts';

/**
 * What the overlays and the pages around them are to each other. The member site has pages of its own that load
 * `*-core.js`, so no global, element id or hook here may change its name.
 *
 * A page brings the elements (`views/overlay-*.html`) and starts its overlay (`startGiftList`, `startRanking`,
 * `startSmartBar`), draws the data that the server wrote into it, and from then on hands every push to the overlay, which
 * knows nothing of the connection (`*-page.ts`). On the gift list's page `RouletteCore` lets its light run over the cells
 * that `OverlayCore` has drawn, and turns the pages through it.
 *
 * Other hosts leave members out, and may change one object in place and draw it again.
 */
declare global {
  interface Window {
    // Brought by the scripts, when they load.
    OverlayCore?: OverlayCore;
    RouletteCore?: RouletteCore;
    RankingCore?: RankingCore;
    SmartbarCore?: SmartbarCore;
    MyScreenCore?: MyScreenCore;
    QvrTheme?: QvrTheme;
    SamplePeople?: SamplePeople;
    /** The editor's translations. Overlays on stream have none. */
    QVR_I18N?: { lang: string; tr(text: string): string };

    // Set by the host before its script loads.
    __OVERLAY_NO_AUTOPOLL?: boolean;
    __RANKING_NO_AUTOPOLL?: boolean;
    __SMARTBAR_NO_AUTOPOLL?: boolean;
    __MYSCREEN_NO_AUTOPOLL?: boolean;
    /** An empty gift list shows nothing instead of its notice. */
    __OVERLAY_HIDE_EMPTY?: boolean;
    /** A background picture that fails to load leaves no empty layer behind. */
    __OVERLAY_BG_ONERROR?: boolean;
    __OVERLAY_BOOT?: LocalOverlayPayload;
    __RANK_METRIC?: RankingMetric;
    __RANK_SETTINGS?: RankingSettings;
    /** Another time than now, in ms, for themes with a season. */
    __QVR_THEME_NOW?: number;
    onPageInfo?: GiftListHost['onPageInfo'];
    onRemeasure?: GiftListHost['onRemeasure'];
  }
}

/** The gift list: `overlay-core`. */
export interface OverlayCore {
  render(data: GiftListData): void;
  /** Blank, and nothing is remembered: the stream has ended. */
  clearDisplay(): void;
  /** The looks alone, without drawing. */
  applySettings(settings: Partial<OverlaySettings> | null): void;
  /** Any whole number: after the last page comes the first again. */
  showPage(index: number): void;
  /** What was drawn last and was no board of a roulette. The page's own object: read it only. */
  baseData(): GiftListData | null;
  /** From here to `resumeAuto` the pages turn only through `showPage`. */
  pauseAuto(): void;
  /** Also draws what came while a roulette was spinning, or goes back from its board to the list. */
  resumeAuto(): void;
  /** Who has just set a rule off, other than by a gift. */
  feedAction(event: Partial<OverlayFeed>): void;
  gift(event: Partial<OverlayGift>): void;
  /** For the background picture's own markup. */
  _bgImgError(): void;
}

/** What the page around the gift list wants to know. */
export interface GiftListHost {
  /** The list shows this page, counted from 1. */
  onPageInfo?: ((current: number, total: number) => void) | undefined;
  /** Late pictures have changed the list's height. */
  onRemeasure?: (() => void) | undefined;
}

export interface GiftListData {
  settings?: GiftListSettings | null;
  actions?: readonly OverlayAction[];
  giftMultiplier?: GiftMultiplier | null;
  /** Show the items of this roulette in place of the list. */
  __rouletteBoard?: RouletteBoard['id'] | null;
}

export type GiftListSettings = Partial<OverlaySettings> & { rouletteItems?: readonly RouletteBoard[] };

/** The light that runs over the gift list: `roulette-core`. */
export interface RouletteCore {
  /** `result` and `eligible` are gift names or the keys of a roulette's items. An empty list: every gift takes part. */
  spin(result: string, eligible: readonly string[], options?: SpinOptions): void;
  reset(): void;
}

export interface SpinOptions {
  seconds?: number | string;
  rouletteId?: number | string | null;
  /** The light has reached the winner, or there is nothing to show. Called once at most. */
  onLanded?: () => void;
}

/** One ranking: `ranking-core`. */
export interface RankingCore {
  /** The leading viewers, highest first. */
  render(data?: { settings?: Partial<RankingSettings> | null; viewerStats?: readonly RankingEntry[] } | null): void;
  clearDisplay(): void;
}

export type RankingEntry = Partial<RankingViewer>;

/** The smart bar: `smartbar-core`. */
export interface SmartbarCore {
  render(data?: SmartBarData | null): void;
  clearDisplay(): void;
}

export interface SmartBarData {
  settings?: Partial<OverlaySettings> | null;
  /** `previewGoalAdd`: what the editor's preview has added to the goal. */
  metrics?: Partial<MetricsSnapshot> | null;
}

/** Several overlays in one picture, as the streamer has arranged them: `my-screen-core`. */
export interface MyScreenCore {
  /** Parts that stay keep their pages. `addressOf`: where these are, if not at "/overlay"; it counts at the first call. */
  render(layout: unknown, addressOf?: AddressOf): void;
  clearDisplay(): void;
  /** Null without an element to draw in. */
  mountEditor(host: HTMLElement | null, layout: Layout, options?: EditorOptions | LookOnlyOptions): LayoutEditor | null;
  /** Saves a move by arrow keys that still waits, in the editor that was mounted last. False when none does. */
  flushEditor(): boolean;
  /** Where a part is put at first. Null for an unknown one. */
  defaultBox(kind: string, aspect?: MyScreenAspect): Box | null;
  partLabel(kind: string): string;
  /** Where something is to be seen in a frame, as shares of its width and height. Null when nothing is, or can be known. */
  measureContent(frame: HTMLIFrameElement): Box | null;
}

/** The looks that all overlays share: `theme-core`, loaded before every other script. */
export interface QvrTheme {
  LIST: readonly { id: string; label: string; season?: string }[];
  /** "MM-DD" in Japan, both days included. A season may run over the new year. */
  SEASONS: Readonly<Record<string, { from: string; to: string }>>;
  /** Every value that a setting can hold. */
  ALL: readonly string[];
  /** The ids that can be drawn today. */
  IDS: readonly string[];
  inSeason(id: string, time?: number): boolean;
  /** The id to draw today for a stored value. Nothing for a value that is not in `ALL`. */
  resolve(value: unknown): string | undefined;
  /** The same, or the fallback, and the theme's decoration is loaded. */
  pick(value: unknown, fallback: string): string;
  withBase(id: string, previous: unknown): string;
  options(): [value: string, label: string][];
}

/** The elements that a page brings along, by id. Its script makes all others itself. */
export interface PageElements {
  // Gift list. `fit` holds all but the last five, and is scaled to the width of the page.
  fit: HTMLElement;
  bg: HTMLElement;
  flagtabs: HTMLElement;
  flagprogress: HTMLElement;
  pages: HTMLElement;
  /** In `pages`: one element for each page. */
  track: HTMLElement;
  empty: HTMLElement;
  'roulette-banner': HTMLElement;
  /** The outlines around gift pictures and around the rules' own pictures: their width and their colour. */
  'gift-img-outline-morph': SVGFEMorphologyElement;
  'gift-img-outline-flood': SVGFEFloodElement;
  'act-img-outline-morph': SVGFEMorphologyElement;
  'act-img-outline-flood': SVGFEFloodElement;

  // Ranking. `wrap` holds the other two.
  wrap: HTMLElement;
  title: HTMLElement;
  list: HTMLElement;

  // Smart bar.
  bar: HTMLElement;
}

export function element<Id extends keyof PageElements>(id: Id): PageElements[Id] | null {
  return document.getElementById(id) as Element | null as PageElements[Id] | null;
}
