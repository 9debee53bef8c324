import type { GiftListData, GiftListHost, GiftListSettings } from '../shared/page-faces.ts';

/** The flag that a page of the list shows, and which of the flag's pages it is, counted from 1. */
export interface FlagPage {
  flagId: number | null;
  flagName: string;
  flagColor: string | null;
  idx: number;
  count: number;
}

/** What the parts of the gift list know of each other. There is one list in a page, and it lives as long as the page. */
export const state = {
  host: {} as GiftListHost,
  /** Drawn last. */
  lastData: null as GiftListData | null,
  /** The last data that was no board of a roulette. */
  baseData: null as GiftListData | null,
  /** The newest data that came while a roulette had the list. */
  pendingData: null as GiftListData | null,
  /** What the editor shows but has not saved. It goes before the settings of all data until the page is loaded anew. */
  liveSettings: null as GiftListSettings | null,
  /** Counted from 0. */
  curPage: 0,
  curTotal: 1,
  curTransition: 'slide',
  /** After the last page stands a copy of the first, so that the list slides on and never back over all pages. */
  hasClone: false,
  /** For each page its flag; null when pages don't go by flag. */
  flagTabMeta: null as FlagPage[] | null,
  /** The width of a full row before it is scaled, in px. 0: nothing is drawn. */
  curContentWidth: 0,
  /** The two columns beside a portrait picture are on show. */
  splitMode: false,
};
