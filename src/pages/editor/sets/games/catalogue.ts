import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { GameCategory, SetTemplate } from '../../../../rules/editor/games.ts';
import { number, shaped, tableOf } from '../../../../rules/shape.ts';
import { retrySendGames, sendGames } from '../../devices/pc-games/index.ts';
import { topTab } from '../../frame/tabs.ts';
import { type Answer, ask } from '../../saving/request.ts';
import { createStore, type ReadState } from '../../saving/store.ts';
import { gameSets, realSets } from '../my-sets/index.ts';
import { type GameCard, gameCards, type Popularity, webCard } from './cards.ts';
import { setsOfGame } from './own-sets.ts';
import { CATEGORIES, TEMPLATES } from './shapes.ts';
import { type WebGame, webGames } from './web/web-games.ts';

/** The games that sets can be made for, as the member site has them. */

interface Catalogue {
  categories: readonly GameCategory[];
  templates: readonly SetTemplate[];
}

const catalogue = createStore<Catalogue>(readCatalogue);
export const { state: gamesState } = catalogue;
export const categories = computed(() => catalogue.value.value?.categories ?? []);
export const templates = computed(() => catalogue.value.value?.templates ?? []);

/** What the windows of ready-made sets show. */
export interface ReadySets {
  categories: ReadonlySignal<readonly GameCategory[]>;
  templates: ReadonlySignal<readonly SetTemplate[]>;
  state: ReadonlySignal<ReadState>;
  read(): Promise<unknown>;
}

export const readySets: ReadySets = { categories, templates, state: gamesState, read: gpLoad };

const ofSite = signal<readonly GameCard[]>([]);

/** For the member site's page: games that the program doesn't have. */
export function registerGames(cards: readonly GameCard[]): void {
  ofSite.value = [...ofSite.value, ...cards];
}

/** Null until they are known. */
export const games = computed(() => {
  const { value } = catalogue.value;
  return value && gameCards(value.categories, value.templates, sendGames.value ?? [], webGames(), ofSite.value);
});

export function gameByKey(key: string): GameCard | undefined {
  // The browser's games are known before the site's list has been read.
  return (games.value ?? gameCards([], [], [], webGames(), ofSite.value)).find((card) => card.key === key);
}

/** A game of the browser, as a set is made for it. */
export function cardOfWebGame(game: WebGame): GameCard {
  return (game.isMulti && gameByKey(`multi:${game.id}`)) || webCard(game);
}

/** Of those that stand on the shown tab. */
export function ownSetsOf(card: GameCard) {
  const listed = topTab.value?.name === 'real' ? realSets : gameSets;
  return setsOfGame(card, listed.value ?? [], templates.value);
}

export async function gpLoad(): Promise<void> {
  void retrySendGames();
  await catalogue.read();
}

async function readCatalogue(): Promise<Answer<Catalogue>> {
  const [categories, templates] = await Promise.all([
    ask('GET', '/api/web/categories?mode=game'),
    ask('GET', '/api/web/templates'),
  ]);
  if (!categories.ok) return categories;
  if (!templates.ok) return templates;
  const data = { categories: shaped(CATEGORIES, categories.data), templates: shaped(TEMPLATES, templates.data) };
  // Templates name games, so an empty list of them is a failed read. Shown, it would say that there are none.
  if (data.categories.length === 0 && data.templates.some(({ category }) => category)) {
    return { ok: false, status: categories.status, data: {}, message: '' };
  }
  return { ...templates, data };
}

const popularityRead = createStore<Popularity>(async () => {
  const answer = await ask('GET', '/api/web/game-popularity');
  if (!answer.ok) return answer;
  const [cat, web] = [answer.data.cat, answer.data.web].map((counts) => shaped(tableOf(number), counts));
  const ofWebGames = Object.entries(web ?? {}).map(([id, count]) => [`web:${id}`, count]);
  return { ...answer, data: { ...cat, ...Object.fromEntries(ofWebGames) } };
});
export const { value: popularity, state: popularityState } = popularityRead;

let reading: Promise<unknown> | null = null;

/** Reads it once. `again`: also when that has failed. */
export async function gpPopRead(again = false): Promise<void> {
  const { is } = popularityState.peek();
  if (is === 'unread' || (again && is === 'failed')) reading = popularityRead.read();
  await reading;
}
