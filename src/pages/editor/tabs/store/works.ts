/** What the store shows of its works, and in which order. */

import type { StoreWork, WorkKind } from '../../../../rules/editor/store-records.ts';
import type { Platform } from '../../../../rules/platforms.ts';
import { searchable, withCommas } from '../../../../rules/text.ts';
import { type IconName, shortDate } from '../../ui/index.ts';

export const KINDS: Readonly<Record<WorkKind, { icon: IconName; ground: string }>> = {
  overlay: { icon: 'photo', ground: 'linear-gradient(135deg, #6366f1, #1e1b4b)' },
  game: { icon: 'game', ground: 'linear-gradient(135deg, #ec4899, #831843)' },
  exe: { icon: 'desktop', ground: 'linear-gradient(135deg, #10b981, #064e3b)' },
};

type Order = (a: StoreWork, b: StoreWork) => number;
const mostUsed: Order = (a, b) => b.uses - a.uses;
const newest: Order = (a, b) => b.publishedAt - a.publishedAt;

export const SORTS = {
  pop: { label: '人気順', order: (a, b) => mostUsed(a, b) || newest(a, b) },
  nw: { label: '新着順', order: newest },
  lo: { label: '安い順', order: (a, b) => a.price - b.price || mostUsed(a, b) },
  hi: { label: '高い順', order: (a, b) => b.price - a.price || mostUsed(a, b) },
} satisfies Record<string, { label: string; order: Order }>;

export interface Wanted {
  words: string;
  /** PC games are games, too. */
  kind: 'all' | 'overlay' | 'game';
  /** A work must run on each of them. */
  sites: readonly Platform[];
  run: 'all' | 'web' | 'pc';
  price: 'all' | 'free' | 'paid';
  /** The creator whose works alone are shown. 0 for everybody's. */
  shop: number;
}

export const ALL: Wanted = { words: '', kind: 'all', sites: [], run: 'all', price: 'all', shop: 0 };

export function isNarrowed({ words, kind, sites, run, price, shop }: Wanted): boolean {
  return Boolean(words || sites.length || shop) || [kind, run, price].some((choice) => choice !== 'all');
}

/** The words are looked for as one piece, with their spaces. */
export function worksWith(words: string, works: readonly StoreWork[]): readonly StoreWork[] {
  if (!words) return works;
  const sought = searchable(words);
  return works.filter(({ title, description, by }) =>
    searchable([title, description ?? '', by ?? ''].join(' ')).includes(sought),
  );
}

export function findWorks(works: readonly StoreWork[], wanted: Wanted, sort: keyof typeof SORTS): StoreWork[] {
  const { words, kind, sites, run, price, shop } = wanted;
  return worksWith(words, works)
    .filter(
      (work) =>
        (!shop || work.shop === shop) &&
        (kind === 'all' || (kind === 'overlay') === (work.kind === 'overlay')) &&
        sites.every((site) => work.platforms.includes(site)) &&
        (run === 'all' || work.runs === run) &&
        (price === 'all' || (price === 'free') === (work.price === 0)),
    )
    .sort(SORTS[sort].order);
}

/** The three that most members use. */
export function mostUsedOf(works: readonly StoreWork[]): readonly StoreWork[] {
  return works
    .filter(({ uses }) => uses > 0)
    .sort(mostUsed)
    .slice(0, 3);
}

/** An amount that isn't known is a dash, never ¥0. */
export const yen = (amount: number) => (Number.isNaN(amount) ? '¥—' : `¥${withCommas(amount)}`);

export function priceText({ price, plan }: Pick<StoreWork, 'price' | 'plan'>): string {
  if (price === 0) return '無料';
  return plan === 'month' ? `${yen(price)}/月` : yen(price);
}

export function dayText(time: number): string {
  const date = new Date(time);
  return shortDate(date.getMonth() + 1, date.getDate());
}

interface TileButton {
  does: 'use' | 'get' | 'showOwned' | 'wait';
  label: string;
}

interface Onlooker {
  /** Where the tile stands. */
  at: 'list' | 'owned';
  /** The member's own id as a creator. */
  me: number | undefined;
  /** A request about the work is under way. */
  isBusy: boolean;
}

export function tileButton(work: StoreWork, { at, me, isBusy }: Onlooker): TileButton {
  const use = { does: 'use', label: work.kind === 'exe' ? '落とす' : '配信に出す' } as const;
  const wait = { does: 'wait', label: '…' } as const;
  const isPaused = work.sub?.paused === true;
  if (work.owned && at === 'owned' && !isPaused) return use;
  if (isPaused) return isBusy ? wait : { does: 'get', label: 'お支払いを直す' };
  if (work.owned) return { does: 'showOwned', label: '✓ 手に入れた' };
  if (me !== undefined && work.shop === me) return use;
  if (isBusy) return wait;
  return { does: 'get', label: getLabel(work) };
}

/** Each is a sentence of its own, or a part of it stays untranslated. */
function getLabel({ price, plan }: StoreWork): string {
  if (price === 0) return '無料で手に入れる';
  return plan === 'month' ? `${yen(price)}/月 で手に入れる` : `${yen(price)} で手に入れる`;
}

/** Also one that only waits for its payment. */
export function isMine({ owned, sub }: StoreWork): boolean {
  return owned || sub?.paused === true;
}
