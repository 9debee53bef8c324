import { expect, test, vi } from 'vitest';
import { ovById } from '../../../../../rules/overlay/catalogue/shelves.ts';
import { type Account, createFinder, type Filters } from './finder.ts';

const EVERYTHING: Filters = { shelf: 'rank', trigger: null, words: '', isWithinShelf: false, sites: [], picks: {} };
const ACCOUNT: Account = { isOffered: (id) => !ovById(id)?.preview, favourites: ['jar', 'ranking', 'kit-win-goal'] };
const find = (filters: Partial<Filters>, account: Partial<Account> = {}) =>
  createFinder({ ...EVERYTHING, ...filters }, { ...ACCOUNT, ...account });

test.each([
  ['words in kanji', '抽選', 'kit-gacha'],
  ['their reading', 'ちゅうせん', 'kit-gacha'],
  ['the other kana', 'はなび', 'b-timer'],
  ['wide letters', 'ＣＡＰＴＣＨＡ', 'captcha'],
  ['a trigger', 'サブスク', 'goal-sub'],
  ['one of a bundle', '年越し', 'b-timer'],
])('%s: %s', (_, words, id) => {
  expect(find({ words }).cards).toContain(id);
});

test("words in the page's language are found as well", () => {
  vi.stubGlobal('QVR_I18N', { tr: (text: string) => text.replace('年越し', "New Year's Eve") });
  expect(["new year's", '年越し'].map((words) => find({ words }).cards)).toEqual([['b-timer'], ['b-timer']]);
  vi.unstubAllGlobals();
});

test('what is looked for is looked for everywhere, until a shelf is chosen', () => {
  const likes = { trigger: 'like', shelf: 'play' } as const;
  expect(find(likes).cards).toEqual([
    'likeranking',
    'goal-like',
    'roulette-wheel',
    'kit-gacha',
    'kit-like-pet',
    'captcha-icon',
    'captcha',
  ]);
  expect(find({ ...likes, isWithinShelf: true }).cards).toEqual(['roulette-wheel', 'kit-gacha']);
  expect(find({ ...likes, sites: ['kick'], isWithinShelf: true }).countOn('rank')).toBe(0);
  expect(find({ trigger: 'follow', shelf: 'rank', isWithinShelf: true })).toMatchObject({ shelf: 'goal' });
});

test('favourites are a shelf where they can be had', () => {
  expect(find({ shelf: 'fav' }).cards).toEqual(['ranking', 'jar']);
  expect(find({ shelf: 'fav' }, { favourites: undefined }).cards).toEqual([]);
  expect(find({ shelf: 'fav' }, { favourites: null })).toMatchObject({ shelf: 'rank' });
});

test('a bundle shows the kind that was chosen, as long as it fits what is looked for', () => {
  const picks = { 'b-timer': 'kit-birthday' };
  expect(find({ picks }).kindShownFor('b-timer')?.id).toBe('kit-birthday');
  expect(find({ picks, words: '年越し' }).kindShownFor('b-timer')?.id).toBe('kit-newyear');
  expect(find({}, { isOffered: () => true }).kindShownFor('b-timer')?.id).toBe('kit-stopwatch');
});
