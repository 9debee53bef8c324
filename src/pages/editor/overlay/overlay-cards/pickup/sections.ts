/*
 * Picks the tiles of the pickup pane from the season, news and recommendation lists, for the
 * current day in Japan. All three lists go through tileOf, which drops what is unknown, not
 * offered, on no shelf or already taken. Sections left without tiles are dropped at the end.
 */
import { dayInJapan } from '../../../../../rules/days.ts';
import { HOME_HOT_OV, HOME_SEASON_NEWS, isInDays, SEASON_OVERLAYS } from '../../../../../rules/editor/season-news.ts';
import type { OverlayKind } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { ovById, ovShelfOf } from '../../../../../rules/overlay/catalogue/shelves.ts';

/** Overlays to begin with: what is new, what most use, and what is only for now. None stands in two places. */

export interface PickupSection {
  title: string;
  text: string;
  tiles: readonly Tile[];
}

export interface Tile {
  kind: OverlayKind;
  /** Paths at the member site. */
  img?: string | undefined;
  imgEn?: string | undefined;
  /** In place of the kind's description. */
  sub?: string | undefined;
  isNew?: true;
}

export function pickupSections(now: number, isOffered: (id: string) => boolean): PickupSection[] {
  const today = dayInJapan(now);
  // Shared by the three lists below, so their order decides who gets an overlay: season first,
  // then new, then recommended. The order on the page is a different one.
  const taken = new Set<string>();
  const tileOf = (id: string, more: Partial<Tile> = {}): Tile[] => {
    const kind = ovById(id);
    if (!kind || !isOffered(id) || !ovShelfOf(id) || taken.has(id)) return [];
    taken.add(id);
    return [{ kind, ...more }];
  };
  const season = SEASON_OVERLAYS.flatMap(({ ov, img, imgEn, sub, ...days }) =>
    isInDays(days, today) ? tileOf(ov, { img, imgEn, sub }) : [],
  );
  const fresh = HOME_SEASON_NEWS.flatMap(({ ov, until, name, img, imgEn, ...days }) => {
    if (!ov || !until || !isInDays({ ...days, until }, today)) return [];
    // The text after the marker becomes the tile's line: "A新登場 B" gives "B". Without the marker
    // sub is undefined, and the kind's description is shown.
    const [, sub] = name.split(/新登場\s*/);
    return tileOf(ov, { img, imgEn, sub, isNew: true });
  });
  const picked = HOME_HOT_OV.flatMap((id) => tileOf(id));
  const sections = [
    { title: '新着', text: '新しく増えたオーバーレイ', tiles: fresh },
    { title: 'おすすめ', text: 'まずはこれ', tiles: picked },
    { title: '季節限定', text: '今の時期だけ', tiles: season },
  ];
  return sections.filter(({ tiles }) => tiles.length > 0);
}
