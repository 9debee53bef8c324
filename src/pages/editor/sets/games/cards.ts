import type { GameCategory, GamePreviewItem, SendGame, SetTemplate } from '../../../../rules/editor/games.ts';
import { PLATFORMS, type Platform } from '../../../../rules/platforms.ts';
import { numberOr } from '../../../../rules/values.ts';
import { shortDate } from '../../ui/index.ts';
import type { WebGame } from './web/web-games.ts';

/** A game that a set can be made for with one press. */
export interface GameCard {
  key: string;
  /**
   * "tpl" has ready-made sets. For the others the member site makes one of all that the game can do. "mod" is told by its
   * name alone, "web" by the game that the set's rules name.
   */
  kind: 'tpl' | 'mod' | 'web';
  where: keyof typeof GP_WHERE;
  name: string;
  /** What the filter calls it: of several ways to play a game, the game. */
  game: string;
  gameIcon: string | null;
  /** One line, and a long text in its place for whoever wants to know more. Both may be empty. */
  desc: string;
  about: string;
  catchText: string;
  /** A wide picture, else a square one. */
  cover: string | null;
  icon: string | null;
  needs: readonly string[];
  /** Nobody else sees it yet. */
  preview: boolean;
  /** The day on which it came, where it isn't that of a template. */
  added?: string;
  /** What a set can be made of: one, or several to choose from. Without any, the game is only opened. */
  tpls: readonly Choice[];
  /** Opens the game itself. */
  open?: GameOpening;
  /** What its gifts do, where this page has no way of its own to learn it. */
  readGifts?(): Promise<readonly GamePreviewItem[]>;
}

export interface GameOpening {
  /** What the button says. */
  label: string;
  /** What a press does, in a sentence. */
  note?: string;
  onPress(): unknown;
}

export type Choice = Readonly<{
  id: string;
  name: string;
}> &
  (
    | Readonly<{ template: SetTemplate }>
    | Readonly<{ modGame: string }>
    | Readonly<{ webGame: string }>
    // Empty for the first of them.
    | Readonly<{ robloxGame: string }>
  );

export const GP_WHERE = { pc: 'PCアプリで動く', web: 'ブラウザ・スマホで動く', roblox: 'Roblox で動く' } as const;

/** By the cards' keys: games that only some sites can set off, and until when a game is on trial. There are none now. */
const SITES_OF_GAMES: Readonly<Record<string, readonly Platform[]>> = {};
const TRIAL_ENDS: Readonly<Record<string, string>> = {};

export function sitesOf({ key }: GameCard): readonly Platform[] {
  return SITES_OF_GAMES[key] ?? PLATFORMS;
}

export function isOnTrial({ key }: GameCard, now: number): boolean {
  return now < Date.parse(TRIAL_ENDS[key] ?? '');
}

/** All of them in the order in which they are recommended. `ofSite`: those that only the member site's page has. */
export function gameCards(
  categories: readonly GameCategory[],
  templates: readonly SetTemplate[],
  games: readonly SendGame[],
  webGames: readonly WebGame[] = [],
  ofSite: readonly GameCard[] = [],
): GameCard[] {
  return [
    ...templateCards(categories, templates),
    ...webGames.filter(({ isMulti }) => !isMulti).map(webCard),
    ...ofSite.filter(({ kind }) => kind === 'web'),
    ...games.flatMap((game) => (game.mod ? modCard(game) : [])),
    ...games.flatMap((game) => (game.store ? storeCard(game) : [])),
    ...ofSite.filter(({ kind }) => kind !== 'web'),
  ];
}

function templateCards(categories: readonly GameCategory[], templates: readonly SetTemplate[]): GameCard[] {
  return categories
    .filter(({ parent_id }) => !parent_id)
    .flatMap((game) => {
      const kinds = categories.filter(({ parent_id }) => Number(parent_id) === Number(game.id));
      return (kinds.length > 0 ? kinds : [game]).flatMap((category) => {
        const own = templates.filter((template) => Number(template.category?.id) === Number(category.id));
        const [lead] = own;
        return lead ? templateCard(game, category, lead, own) : [];
      });
    });
}

function templateCard(
  game: GameCategory,
  category: GameCategory,
  lead: SetTemplate,
  own: readonly SetTemplate[],
): GameCard {
  const cover = category.poster_url || lead.thumbnail_url || lead.poster_url || null;
  const icon = cover ? null : category.icon_url || game.poster_url || game.icon_url || null;
  const description = lead.description ?? '';
  return {
    key: `cat${category.id}`,
    kind: 'tpl',
    where: 'pc',
    name: category === game ? game.name : `${game.name} ${category.name}`,
    game: game.name,
    gameIcon: game.icon_url || game.poster_url || cover || icon,
    desc: description === category.name || description === lead.name ? '' : description,
    about: '',
    catchText: category.catch_text || game.catch_text || '',
    cover,
    icon,
    needs: (category.needs_text || game.needs_text || '').split('\n').flatMap((line) => line.trim() || []),
    preview: own.every(({ preview }) => preview),
    tpls: own.map((template) => ({ id: String(template.id), name: template.name, template })),
  };
}

export function webCard(game: WebGame): GameCard {
  const { id, name, desc, about, catchText, thumb, added } = game;
  return {
    key: `web:${id}`,
    kind: 'web',
    where: 'web',
    name,
    game: name,
    gameIcon: thumb,
    desc,
    about,
    catchText,
    cover: thumb,
    icon: null,
    needs: [],
    preview: false,
    added,
    tpls: [{ id: `web:${id}`, name, webGame: id }],
  };
}

function modCard(game: SendGame): GameCard {
  const { name, art = null, tagline = '' } = game;
  return {
    ...gameCard(game, art),
    key: `mod:${game.id}`,
    where: 'pc',
    desc: tagline,
    about: `Steam で入れた ${name} に、Plumivo の Mod を入れて動かします。Mod はセットの画面の右の欄から入れます。`,
    needs: ['Plumivo の PCアプリ', `Steam で入れた ${name}`],
  };
}

function storeCard(game: SendGame): GameCard {
  return {
    ...gameCard(game, game.cover ?? null),
    key: `store:${game.id}`,
    where: game.web ? 'web' : 'pc',
    desc: '',
    about: '',
    needs: [game.web ? 'ストアの「配信に出す」の URL を配信ソフトに貼る' : 'Plumivo の PCアプリ'],
  };
}

function gameCard({ id, name, ownerOnly = false }: SendGame, cover: string | null) {
  return {
    kind: 'mod',
    name,
    game: name,
    gameIcon: cover,
    catchText: `TikTok のギフトで、${name} が動く`,
    cover,
    icon: null,
    preview: ownerOnly,
    tpls: [{ id: `mod:${id}`, name, modGame: id }],
  } as const;
}

/** One game with all ways to play it. */
export interface GameGroup {
  name: string;
  icon: string | null;
  cards: readonly GameCard[];
}

export function groupByGame(cards: readonly GameCard[]): GameGroup[] {
  const names = [...new Set(cards.map(({ game }) => game))];
  return names.map((name) => {
    const own = cards.filter(({ game }) => game === name);
    return { name, icon: own[0]?.gameIcon ?? null, cards: own };
  });
}

/** How many streamers have a set of each game, by the card's key; a category's is its id alone. */
export type Popularity = Readonly<Record<string, unknown>>;

export function gpPopOf({ key }: Pick<GameCard, 'key'>, popularity: Popularity | null): number {
  return numberOr(popularity?.[key.replace(/^cat/, '')], 0);
}

/** Its place among all, from 1. Cards that are equally popular share one. 0: nobody has it yet. */
export function standingOf(card: GameCard, cards: readonly GameCard[], popularity: Popularity | null): number {
  const own = gpPopOf(card, popularity);
  return own > 0 ? 1 + cards.filter((other) => gpPopOf(other, popularity) > own).length : 0;
}

/** A text that is greater for a newer game: its date, else what its number says. */
export function gpNewOf({ added, tpls }: Pick<GameCard, 'tpls' | 'added'>): string {
  if (added) return added;
  const templates = tpls.flatMap((choice) => ('template' in choice ? choice.template : []));
  const dates = templates.flatMap(({ created_at }) => created_at || []);
  const number = Math.max(0, ...templates.map(({ id }) => Math.trunc(numberOr(id, 0))));
  return dates.sort().at(-1) ?? `0000-${String(number).padStart(10, '0')}`;
}

const RECENT_MS = 30 * 24 * 60 * 60 * 1000;

/** The day on which it came, when that isn't long ago. */
export function gpRecentAdd(card: Pick<GameCard, 'tpls' | 'added'>, now: number): string | null {
  const [, year, month, day] = /^(?!0000)(\d{4})-(\d\d)-(\d\d)/.exec(gpNewOf(card)) ?? [];
  const added = new Date(Number(year), Number(month) - 1, Number(day)).getTime();
  return now - added < RECENT_MS ? shortDate(Number(month), Number(day)) : null;
}

export type CardOrder = 'rec' | 'pop' | 'new';

/** Equal ones keep the order in which they are recommended. */
export function inOrder(cards: readonly GameCard[], order: CardOrder, popularity: Popularity | null): GameCard[] {
  const newest = (card: GameCard) => gpNewOf(card);
  return [...cards].sort((a, b) => {
    if (order === 'pop') return gpPopOf(b, popularity) - gpPopOf(a, popularity);
    if (order === 'new' && newest(a) !== newest(b)) return newest(a) < newest(b) ? 1 : -1;
    return 0;
  });
}
