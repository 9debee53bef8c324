import { expect, test, vi } from 'vitest';
import type { GameCategory, SendGame, SetTemplate } from '../../../../rules/editor/games.ts';
import type { WebSet } from '../../../../rules/editor/sets.ts';
import { type GameCard, gameCards, gpNewOf, gpRecentAdd, groupByGame, inOrder, standingOf } from './cards.ts';
import { setGameCard, setsOfGame } from './own-sets.ts';
import { guidePageOf } from './window/guide-page.ts';

const categories: GameCategory[] = [
  { id: 1, name: 'Minecraft', icon_url: 'mc', needs_text: ' Java版 \n\n', catch_text: 'ギフトで掘る' },
  { id: 2, parent_id: 1, name: 'サバイバル', poster_url: 'survival' },
  { id: 3, parent_id: 1, name: '空', icon_url: 'sky' },
  { id: 4, name: '雑談' },
  { id: 5, name: '空っぽ' },
  { id: 6, parent_id: 99, name: '迷子' },
];
const template = (id: number, category: number | null, name: string, more: Partial<SetTemplate> = {}): SetTemplate => ({
  id,
  name,
  category: category === null ? null : { id: category },
  ...more,
});
const templates = [
  template(10, 2, '村', { created_at: '2026-01-05 10:00:00', description: '村を守る' }),
  template(11, 2, '同じ名前', { preview: true }),
  template(12, 3, '空', { preview: true, description: '空' }),
  template(13, 4, '同じ名前', { thumbnail_url: 'talk' }),
  template(14, 1, 'ゲームそのもの'),
  template(15, 6, '迷子'),
  template(16, null, 'どこでもない'),
];
const games: SendGame[] = [
  { id: 'quakefold', name: 'Quakefold', mod: true, store: true, web: true, art: 'wide', cover: 'shop' },
  { id: 'other', name: 'Other' },
];
const cards = gameCards(categories, templates, games);
const cardOf = (key: string) => cards.find((card) => card.key === key) as GameCard;

test('each way to play a game with something ready for it is a card', () => {
  expect(cards.map(({ key, name, where, cover, icon }) => [key, name, where, cover ?? icon])).toEqual([
    ['cat2', 'Minecraft サバイバル', 'pc', 'survival'],
    ['cat3', 'Minecraft 空', 'pc', 'sky'],
    ['cat4', '雑談', 'pc', 'talk'],
    ['mod:quakefold', 'Quakefold', 'pc', 'wide'],
    ['store:quakefold', 'Quakefold', 'web', 'shop'],
  ]);
  expect(cardOf('cat2')).toMatchObject({
    desc: '村を守る',
    catchText: 'ギフトで掘る',
    needs: ['Java版'],
    preview: false,
    tpls: [{ id: '10' }, { id: '11' }],
  });
  // What only repeats the name says nothing.
  expect(cardOf('cat3')).toMatchObject({ desc: '', preview: true });
  expect(groupByGame(cards).map(({ name, cards: own }) => [name, own.length])).toEqual([
    ['Minecraft', 2],
    ['雑談', 1],
    ['Quakefold', 2],
  ]);
});

test('popular and new games come first, and equal ones as they were', () => {
  const popularity = { 3: 5, 4: 5, 'store:quakefold': 9 };
  const keys = (order: 'rec' | 'pop' | 'new') => inOrder(cards, order, popularity).map(({ key }) => key);
  expect(keys('pop')).toEqual(['store:quakefold', 'cat3', 'cat4', 'cat2', 'mod:quakefold']);
  expect(keys('new')).toEqual(['cat2', 'cat4', 'cat3', 'mod:quakefold', 'store:quakefold']);
  expect(cards.map((card) => standingOf(card, cards, popularity))).toEqual([0, 2, 2, 0, 1]);
  expect(standingOf(cardOf('cat2'), cards, null)).toBe(0);
});

test.each([
  ['2026-01-05 10:00:00', '1/5'],
  ['2025-12-12 00:00:00', '12/12'],
  ['2025-12-11 23:00:00', null],
  ['2026-02-01 00:00:00', '2/1'],
  [undefined, null],
])('of a template from %s the card says %s', (created_at, expected) => {
  const now = new Date(2026, 0, 10, 20).getTime();
  const tpls = [{ id: '1', name: '', template: template(1, 1, '', created_at ? { created_at } : {}) }];
  expect(gpRecentAdd({ tpls }, now)).toBe(expected);
  expect(gpNewOf({ tpls })).toBe(created_at ?? '0000-0000000001');
});

test('on a page that writes the day first, it does so here too', () => {
  vi.stubGlobal('QVR_I18N', { t: () => '5.1.' });
  expect(gpRecentAdd({ tpls: [], added: '2026-01-05' }, new Date(2026, 0, 10).getTime())).toBe('5.1.');
  vi.unstubAllGlobals();
});

test.each<[Partial<WebSet>, own: string[], picture: string | undefined]>([
  [{ sourceTemplateId: '11', templateName: '空' }, ['cat2'], 'cat3'],
  [{ templateName: '村' }, ['cat2'], 'cat2'],
  // Two templates have this name.
  [{ templateName: '同じ名前' }, [], undefined],
  [{ categoryName: 'Quakefold' }, ['mod:quakefold', 'store:quakefold'], 'mod:quakefold'],
  [{}, [], undefined],
])('the set %j belongs to %j', (fields, own, picture) => {
  const set: WebSet = { id: 1, name: 'set', actionCount: 0, ...fields };
  expect(cards.filter((card) => setsOfGame(card, [set], templates).length > 0).map(({ key }) => key)).toEqual(own);
  expect(setGameCard(set, cards, templates)?.key).toBe(picture);
});

test.each([
  ['Minecraft サバイバル', 'survival'],
  ['マイクラ 空', 'minecraft-start'],
  ['QUAKEFOLD', 'quakefold'],
  ['サバイバル', null],
])('the guide has for %s the page %s', (name, page) => {
  expect(guidePageOf({ name, game: '' })).toBe(page);
});

test('a browser game has its own day and picture, and the sets whose rules name it', () => {
  const thumb = 'bear';
  const game = {
    id: 'run',
    name: 'Run',
    desc: '',
    catchText: '',
    about: '',
    thumb,
    path: '/run/',
    added: '2026-08-12',
  };
  const all = gameCards(categories, templates, games, [game]);
  const card = all.find(({ kind }) => kind === 'web') ?? expect.fail();
  expect([card.key, card.cover, gpNewOf(card)]).toEqual(['web:run', 'bear', '2026-08-12']);
  const [own, other] = [['run', 'x'], ['x']].map(
    (webGames, id): WebSet => ({ id, name: '', actionCount: 0, webGames }),
  );
  expect(setsOfGame(card, [own, other] as WebSet[], templates)).toEqual([own]);
  expect(setGameCard(own as WebSet, all, templates)).toBe(card);
  expect(setGameCard(other as WebSet, all, templates)).toBeUndefined();
});
