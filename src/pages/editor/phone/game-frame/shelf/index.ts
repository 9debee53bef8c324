/*
 * Builds the list of overlays that can be put around the game: a fixed set first, then the
 * catalogue entries that ovAvail lets through. It is put together once, when the module loads, so
 * a later change in what ovAvail answers doesn't reach it.
 */
import { NEW_OVERLAYS, type OverlayKind } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { ovAvail } from '../../../overlay/overlay-cards/offered/index.ts';
import type { IconName } from '../../../ui/index.ts';

/** An overlay that can stand around the game. */
export type ShelfEntry = Readonly<{
  id: string;
  /** Which page it is. */
  qs: string;
  name: string;
  icon: IconName;
  /** Absent for those that every account has. */
  cat?: OverlayKind['cat'];
}>;

const USUAL: readonly ShelfEntry[] = [
  { id: 'likeranking', qs: '?view=ranking&metric=like', name: 'いいねランキング', icon: 'heart' },
  { id: 'giftranking', qs: '?view=ranking&metric=gift', name: 'ギフトランキング', icon: 'gift' },
  { id: 'commentranking', qs: '?view=ranking&metric=comment', name: 'コメントランキング', icon: 'comment' },
  { id: 'smart-bar', qs: '?view=smart-bar', name: 'スマートバー', icon: 'chart' },
  { id: 'gift-list', qs: '?view=gift', name: 'ギフト一覧', icon: 'list' },
];

/**
 * Keyed by the category type, so a category added there doesn't compile until it has an icon here.
 */
const ICONS: Readonly<Record<OverlayKind['cat'], IconName>> = {
  gift: 'gift',
  like: 'heart',
  follow: 'plus',
  comment: 'comment',
  battle: 'sword',
  lottery: 'wheel',
  disturb: 'shield',
  subscribe: 'sparkles',
};

export const SHELF: readonly ShelfEntry[] = [
  ...USUAL,
  ...NEW_OVERLAYS.filter(({ id }) => ovAvail(id)).map(({ id, name, cat }) => ({
    id,
    qs: `?view=${id}`,
    name,
    icon: ICONS[cat],
    cat,
  })),
];

/**
 * Undefined for an id that isn't on the shelf, including one that ovAvail held back;
 * createPictureEditing drops such ids from its starter overlays.
 */
export function shelfEntry(id: string): ShelfEntry | undefined {
  return SHELF.find((entry) => entry.id === id);
}
