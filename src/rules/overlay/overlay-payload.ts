import type { MultiplierTargets } from '../matching/coins.ts';
import type { Action, RankBlock, RouletteDisplay, RouletteItem, TriggerSettings } from '../records.ts';
import type { OverlaySettings } from './overlay-settings.ts';

/** What the server tells the overlay pages and the member site about a set; pages and server read these types. */
export interface OverlayPayload {
  setId: number | null;
  setName: string;
  /** With `rouletteItems` when a roulette has a board of its own. */
  settings: OverlaySettings & { rouletteItems?: RouletteBoard[] };
  /** One row for each rule that is on, in the set's order. */
  actions: OverlayAction[];
  metrics: MetricsSnapshot;
  giftMultiplier: GiftMultiplier | null;
}

/** What the overlay pages of this machine get at every change: the event "overlay:update". */
export interface LocalOverlayPayload
  extends Pick<OverlayPayload, 'settings' | 'actions' | 'metrics' | 'giftMultiplier'> {
  viewerStats: Omit<RankingViewer, 'commentTotal'>[];
  rankingViewers: RankingViewers;
  rankingSettings: RankingLooks;
}

/** A rule as the gift list shows it. What belongs to another kind of rule is null. */
export interface OverlayAction {
  name: string;
  triggerType: string;
  giftName: string | null;
  giftImg: string | null;
  /** The price of the gift. */
  coins: number | null;
  /** An address that a page can load. */
  actionImage: string | null;
  flagId: number | null;
  flagName: string | null;
  flagColor: string | null;
  flagSort: number | null;
  /** Of a like rule: "total" or "per_user", and how many likes. As stored, like every condition. */
  mode: unknown;
  count: unknown;
  /** Of a chat rule that waits for a word. */
  keyword: unknown;
  triggerData: TriggerSettings;
  /** The streamer keeps it out of the list. */
  listHidden?: true;
}

export interface RouletteBoard {
  /** The id in the keys of its items. */
  id: number | string;
  name: string;
  color: string;
  display: RouletteDisplay;
  items: Pick<RouletteItem, 'name' | 'image'>[];
}

/** A roulette's light is to run over the gift list: the event "roulette:spin". */
export interface RouletteSpin {
  spinId: string;
  rouletteId: number;
  /** The winner, drawn already: a gift's name or the key of an item. */
  resultGiftName: string;
  /** All that could have won. */
  eligible: string[];
  seconds: number;
  /** No viewer's doing. */
  test?: true;
}

/** The live numbers by name; games and their plugins add their own. */
export type MetricsSnapshot = Readonly<Record<string, number | null>> & {
  readonly 'tiktok.uptimeSec': number;
  readonly winCurrent: number;
  /** Null: the goal is the one of the set's looks. */
  readonly goalCurrent: number | null;
};

/** A running gift multiplier. */
export interface GiftMultiplier {
  factor: number;
  untilTs: number;
  /** The overlays may be on another computer, whose clock is set otherwise. */
  leftMs: number;
  targets: MultiplierTargets;
}

export const RANKING_METRICS = ['gift', 'like', 'comment'] as const;
export type RankingMetric = (typeof RANKING_METRICS)[number];

/** What an address or a setting asks for. Gifts, unless it names another metric. */
export function metricOf(value: unknown): RankingMetric {
  return RANKING_METRICS.find((metric) => metric === value) ?? 'gift';
}

/** The leading viewers of each metric, highest first. */
export type RankingViewers = Record<RankingMetric, RankingViewer[]>;
export type RankingLooks = Readonly<Record<RankingMetric, RankBlock>>;

export interface RankingViewer {
  viewerId: string;
  nickname: string;
  avatarUrl: string | null;
  giftTotal: number;
  likeTotal: number;
  commentTotal: number;
}

/** What a viewer is ranked by. */
export const TOTAL_OF = { gift: 'giftTotal', like: 'likeTotal', comment: 'commentTotal' } as const;

const STORED_PICTURE = /^(?:[^/?#:]*\/)*oi\/([A-Za-z0-9._-]+)$/;

/**
 * The rows with pictures that this machine's pages can load: those of the member site come through the server. The
 * member site itself gets the rows as they are.
 */
export function webOiActions<Row extends Pick<Action, 'actionImage'>>(rows: readonly Row[], memberSite: string): Row[] {
  return rows.map((row) => {
    const address = row.actionImage ?? '';
    const path = address.startsWith(`${memberSite}/`) ? address.slice(memberSite.length) : address;
    const file = path.startsWith('//') ? undefined : STORED_PICTURE.exec(path)?.[1];
    return file === undefined ? row : { ...row, actionImage: `/oi/${file}` };
  });
}
