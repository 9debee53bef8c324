import type { MyScreenAspect, MyScreenItem, MyScreenKind } from '../../../rules/records.ts';
import { asList, asRecord } from '../../../rules/values.ts';
import { query } from '../shared/address.ts';
import type { Box } from './arrange.ts';

/** What can stand on my screen: the program's own overlays, and those that the page around adds. */

declare global {
  interface Window {
    /** `kind`: the view that shows it. `cat`: the category that it is listed with. */
    __MYSCREEN_EXTRA_KINDS?: readonly { kind: string; label?: string; cat?: string; def?: Box }[];
  }
}

interface Kind {
  label: string;
  /** What its page is asked to show. */
  query: string;
  box: Box;
  group: string;
}

const ranking = (metric: string) => `view=ranking&metric=${metric}&fit=1`;
const OWN: Readonly<Record<MyScreenKind, Kind>> = {
  gift: { label: 'ギフト一覧', query: '', box: { x: 0, y: 10, w: 100, h: 20 }, group: 'ギフト系' },
  rankGift: {
    label: 'ギフトランキング',
    query: ranking('gift'),
    box: { x: 1, y: 66, w: 48, h: 32 },
    group: 'ギフト系',
  },
  rankLike: {
    label: 'いいねランキング',
    query: ranking('like'),
    box: { x: 51, y: 66, w: 48, h: 32 },
    group: 'いいね系',
  },
  rankComment: {
    label: 'コメントランキング',
    query: ranking('comment'),
    box: { x: 1, y: 33, w: 48, h: 32 },
    group: 'コメント系',
  },
  smartbar: { label: 'スマートバー', query: 'view=smart-bar', box: { x: 0, y: 0, w: 100, h: 8 }, group: 'その他' },
};
const GROUPS: Readonly<Record<string, string>> = {
  gift: 'ギフト系',
  like: 'いいね系',
  comment: 'コメント系',
  lottery: '抽選・あそび系',
  follow: 'フォロー系',
  subscribe: 'サブスク系',
  battle: 'バトル系',
  disturb: '妨害系',
};
/** About as wide as high on an upright canvas, like the previews of the cards. */
const PLACE = { x: 0, y: 50, w: 100, h: 42 };

const kinds = new Map<string, Kind>(Object.entries(OWN));

/** Before each drawing, so that it doesn't matter which script of the page loads first. */
export function applyExtraKinds(): void {
  for (const entry of asList(window.__MYSCREEN_EXTRA_KINDS)) {
    const { kind, label, cat, def } = asRecord(entry) as Partial<NonNullable<Window['__MYSCREEN_EXTRA_KINDS']>[number]>;
    if (!kind || kinds.has(kind)) continue;
    kinds.set(kind, {
      label: label || kind,
      query: `view=${encodeURIComponent(kind)}`,
      box: def ?? PLACE,
      group: GROUPS[cat ?? ''] ?? 'その他',
    });
  }
}

export type Part = MyScreenItem<string>;

/** Not one that only a newer version has. */
export function isKnown(kind: string): boolean {
  return kinds.has(kind);
}

/** For the menu of what can be added. */
export function kindsByGroup(): Map<string, string[]> {
  const groups = new Map<string, string[]>();
  for (const [kind, { group }] of kinds) groups.set(group, [...(groups.get(group) ?? []), kind]);
  return groups;
}

export function partLabel(kind: string): string {
  return kinds.get(kind)?.label ?? kind;
}

/** Where a part is put at first. Null for an unknown one. */
export function defaultBox(kind: string, aspect: MyScreenAspect = '9:16'): Box | null {
  const box = kinds.get(kind)?.box;
  if (!box) return null;
  // Rankings are upright: on a wide canvas they keep their share of its height.
  const share = aspect === '16:9' && kind.startsWith('rank') ? (9 / 16) ** 2 : 1;
  return { ...box, x: box.x * share, w: box.w * share };
}

/** Gives the address of a part's page for what it is asked to show: "view=ranking&metric=gift&fit=1". */
export type AddressOf = (query: string) => string;

/** This server's pages, of the set and the look that this page is asked for. */
const ownAddress: AddressOf = (asked) => {
  const full = new URLSearchParams(asked);
  for (const name of ['profileId', 'setId']) {
    const value = query.get(name);
    if (value) full.set(name, value);
  }
  return `/overlay?${full}`;
};

export function partAddress(kind: string, addressOf = ownAddress): string {
  return addressOf(kinds.get(kind)?.query ?? '');
}
