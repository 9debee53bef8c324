import { OV_TG, type OverlayKind, type OverlayTrigger } from '../../../../../rules/overlay/catalogue/kinds.ts';
import {
  cardOf,
  OV_BUNDLE_OF,
  OV_BUNDLES,
  OV_SHELVES,
  OV_STATIC,
  ovById,
  ovShelfOf,
  type StaticCard,
} from '../../../../../rules/overlay/catalogue/shelves.ts';
import { ovPlats, ovTriggers } from '../../../../../rules/overlay/catalogue/sites.ts';
import type { Platform } from '../../../../../rules/platforms.ts';
import { searchable } from '../../../../../rules/text.ts';
import { isKeyOf } from '../../../../../rules/values.ts';
import { pageText } from '../../../ui/index.ts';

/** Which overlays are shown, and where: shelves, filters and words together. */

/** What the streamer looks for. */
export interface Filters {
  /** One of the shelves, or "fav". */
  shelf: string;
  trigger: OverlayTrigger | null;
  words: string;
  /** With a trigger or words, all shelves are looked through, unless one was chosen since. */
  isWithinShelf: boolean;
  /** Empty for all. */
  sites: readonly Platform[];
  /** The kind that was chosen on a bundle's card. */
  picks: Readonly<Record<string, string>>;
}

/** What the account has. */
export interface Account {
  isOffered(id: string): boolean;
  /** Null when they can't be had, undefined until that is known. */
  favourites: readonly string[] | null | undefined;
}

export interface Finder {
  /** The shelf that is open: another one when nothing is on the one that was chosen. */
  readonly shelf: string;
  /** All shelves are looked through. */
  readonly isAcross: boolean;
  /** What is shown, in its order: kinds, bundles and rankings. */
  readonly cards: readonly string[];
  /** How much of a shelf fits what is looked for. */
  countOn(shelf: string): number;
  /** Whether the account has anything there at all. */
  hasShelf(shelf: string): boolean;
  /** The kinds of a bundle that the account has, those that fit what is looked for, and the one that its card shows. */
  offeredIn(bundle: string): readonly OverlayKind[];
  fittingKinds(bundle: string): readonly OverlayKind[];
  kindShownFor(bundle: string): OverlayKind | undefined;
}

/** Readings of words that are written in kanji. */
const READINGS: Readonly<Record<string, string>> = {
  はなび: '花火',
  ちゅうせん: '抽選',
  もくひょう: '目標',
  しゅっせき: '出席',
  たんじょうび: '誕生日',
  かんばん: '看板',
  たんざく: '短冊',
  ふうせん: '風船',
  じかん: '時間',
  はいしん: '配信',
  くさ: '草',
  ひょう: '表',
  ちず: '地図',
  とどうふけん: '都道府県',
  すし: '寿司',
  たび: '旅',
  とけい: '時計',
  ちょきんばこ: '貯金箱',
  ちょきん: '貯金',
  ほし: '星',
  やま: '山',
};

/** In Japanese, or in the page's language. */
function mentions(texts: readonly string[], words: string): boolean {
  if (!words) return true;
  const [whole, wanted] = [searchable([...texts, ...texts.map(pageText)].join(' ')), searchable(words)];
  return whole.includes(wanted) || (isKeyOf(READINGS, wanted) && whole.includes(searchable(READINGS[wanted] ?? '')));
}

export function createFinder(filters: Filters, { isOffered, favourites }: Account): Finder {
  const { trigger, words, sites, picks } = filters;
  const isFiltered = trigger !== null || words !== '';
  const isAcross = isFiltered && !filters.isWithinShelf;

  const passes = (id: string) =>
    (trigger === null || ovTriggers(id).includes(trigger)) &&
    (sites.length === 0 || ovPlats(id).some((site) => sites.includes(site)));
  const ownText = ({ id, name, desc }: Pick<OverlayKind, 'id' | 'name' | 'desc'>) => [
    name,
    desc,
    ...ovTriggers(id).map((one) => OV_TG[one]),
  ];
  const shelfText = (id: string) => {
    const { name = '', aka = '' } = ovShelfOf(id) ?? {};
    return [name, ...aka.split(' ')];
  };

  const offeredIn = (bundle: string) =>
    (OV_BUNDLES[bundle]?.kids ?? []).flatMap((id) => (isOffered(id) ? (ovById(id) ?? []) : []));
  const fittingKinds = (bundle: string) => {
    const { name = '', desc = '' } = OV_BUNDLES[bundle] ?? {};
    const isMeant = mentions([name, desc, ...shelfText(bundle)], words);
    return offeredIn(bundle).filter((kind) => passes(kind.id) && (isMeant || mentions(ownText(kind), words)));
  };

  const fits = (id: string) => {
    if (isKeyOf(OV_BUNDLES, id)) return fittingKinds(id).length > 0;
    const card = ovById(id) ?? (isKeyOf(OV_STATIC, id) && { id, ...OV_STATIC[id as StaticCard] });
    return card !== false && isOffered(id) && passes(id) && mentions([...ownText(card), ...shelfText(id)], words);
  };
  const isThere = (id: string) => (isKeyOf(OV_BUNDLES, id) ? offeredIn(id).length > 0 : isOffered(id));

  const cardsOn = (shelf: string) => {
    if (shelf !== 'fav') return OV_SHELVES.find(({ id }) => id === shelf)?.cards ?? [];
    return favourites?.filter((id) => !ovById(id)?.setOnly) ?? [];
  };
  const hits = (shelf: string) => cardsOn(shelf).filter(fits);

  const isStuck = filters.shelf === 'fav' ? favourites === null : hits(filters.shelf).length === 0;
  const next = OV_SHELVES.find(({ id }) => hits(id).length > 0)?.id;
  const shelf = (isStuck && next) || filters.shelf;
  const found = isAcross ? OV_SHELVES.flatMap(({ id }) => hits(id)) : hits(shelf);

  return {
    shelf,
    isAcross,
    // The rankings stand before all that is drawn elsewhere.
    cards: [...found.filter((id) => isKeyOf(OV_STATIC, id)), ...found.filter((id) => !isKeyOf(OV_STATIC, id))],
    countOn: (id) => hits(id).length,
    hasShelf: (id) => (id === 'fav' ? Boolean(favourites) : cardsOn(id).some(isThere)),
    offeredIn,
    fittingKinds,
    kindShownFor(bundle) {
      const kids = fittingKinds(bundle);
      const candidates = kids.length > 0 ? kids : offeredIn(bundle);
      return candidates.find(({ id }) => id === picks[bundle]) ?? candidates[0];
    },
  };
}

/** The card of a kind is its bundle's, and the bundle opens on it. */
export function pickOf(id: string): Readonly<Record<string, string>> {
  return OV_BUNDLE_OF.has(id) ? { [cardOf(id)]: id } : {};
}
