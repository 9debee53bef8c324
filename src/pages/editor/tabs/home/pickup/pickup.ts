import { dayInJapan } from '../../../../../rules/days.ts';
import {
  HOME_HOT_GAMES,
  HOME_PICK_FIRST,
  HOME_SEASON_NEWS,
  isInDays,
  type SeasonNews,
  shortNameOf,
} from '../../../../../rules/editor/season-news.ts';
import { inSeason } from '../../../../../rules/overlay/themes.ts';
import { type GameCard, GP_WHERE, gpNewOf, gpPopOf, gpRecentAdd, type Popularity } from '../../../sets/games/index.ts';

/** What the welcome view points out today. */

/** Where a press leads. */
export type Way =
  | { to: 'overlay'; id: string }
  | { to: 'game'; key: string }
  /** Of the member site. */
  | { to: 'page'; path: string }
  | { to: 'live monitor' };

export interface Slide {
  way: Way;
  title: string;
  /** One from the member site's guide, by its path there, or a game's own. */
  picture: { path: string } | { address: string | null };
  /** Its picture says everything. */
  isPlain: boolean;
  /** It stands here for being popular, and not for being new. */
  isPopular: boolean;
  tag: string;
  catchText: string;
  chips: readonly string[];
}

interface Facts {
  /** Without those that nobody else sees yet. */
  cards: readonly GameCard[];
  /** Null while it isn't known. */
  popularity: Popularity | null;
  isJapanese: boolean;
  now: number;
}

const MOST_SLIDES = 5;
const MOST_POPULAR = 4;
/** Fewer are nothing to speak of. */
const TELLING_COUNT = 10;

export function homePickup({ cards, popularity, isJapanese, now }: Facts): Slide[] {
  const shown = new Set<GameCard>();
  const cardNamed = (name: string) => cards.find((card) => card.name === name) ?? [];
  const countOf = (card: GameCard) => gpPopOf(card, popularity);
  const slideOf = (card: GameCard, tag: string, count = countOf(card)): Slide[] => {
    if (shown.has(card)) return [];
    shown.add(card);
    return [
      {
        way: { to: 'game', key: card.key },
        title: card.name,
        picture: { address: card.cover || card.icon },
        isPlain: false,
        isPopular: tag !== 'NEW',
        tag,
        catchText: card.catchText || card.desc,
        chips: [GP_WHERE[card.where], ...(count >= TELLING_COUNT ? [`${count} 人が使用中`] : [])],
      },
    ];
  };

  const announced = homeSeasonNews(now).flatMap((news) => {
    const [card] = news.game ? [cardNamed(news.game)].flat() : [];
    if (news.game && !card) return [];
    if (card) shown.add(card);
    return { isFirst: news.first === true, slide: announcement(news, card, isJapanese) };
  });
  const first = announced.flatMap(({ isFirst, slide }) => (isFirst ? slide : []));
  const others = announced.flatMap(({ isFirst, slide }) => (isFirst ? [] : slide));
  const pinned = HOME_PICK_FIRST.flatMap(cardNamed).flatMap((card) => slideOf(card, 'NEW'));

  const popular = cards
    .filter((card) => countOf(card) > 0)
    .sort((one, other) => countOf(other) - countOf(one))
    .slice(0, MOST_POPULAR);
  const [newest] = cards
    .filter((card) => gpRecentAdd(card, now))
    .sort((one, other) => (gpNewOf(one) === gpNewOf(other) ? 0 : gpNewOf(one) < gpNewOf(other) ? 1 : -1));
  const rest = [
    // How many have it says little yet, unless it leads already.
    ...(newest ? slideOf(newest, 'NEW', newest === popular[0] ? countOf(newest) : 0) : []),
    ...popular.flatMap((card, place) => slideOf(card, `人気 ${place + 1}位`)),
  ];
  return [...first, ...pinned, ...others, ...rest].slice(0, Math.max(MOST_SLIDES, first.length + pinned.length));
}

function homeSeasonNews(now: number): readonly SeasonNews[] {
  const today = dayInJapan(now);
  return HOME_SEASON_NEWS.filter((news) => (news.until ? isInDays(news, today) : inSeason(news.theme ?? '', now)));
}

function announcement(
  { name, img, imgEn = img, ov, href, live }: SeasonNews,
  card: GameCard | undefined,
  isJapanese: boolean,
): Slide {
  const way: Way = card
    ? { to: 'game', key: card.key }
    : ov
      ? { to: 'overlay', id: ov }
      : live
        ? { to: 'live monitor' }
        : { to: 'page', path: href ?? '/' };
  const picture = { path: isJapanese ? img : imgEn };
  return { way, title: name, picture, isPlain: true, isPopular: false, tag: '', catchText: '', chips: [] };
}

export const shortName = ({ title }: Pick<Slide, 'title'>) => shortNameOf(title);

export function popularGames(cards: readonly GameCard[]): readonly GameCard[] {
  return HOME_HOT_GAMES.flatMap((name) => cards.find((card) => card.name === name) ?? []);
}
