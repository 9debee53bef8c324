import { expect, test } from 'vitest';
import type { StoreWork } from '../../../../rules/editor/store-records.ts';
import { ALL, findWorks, mostUsedOf, priceText, tileButton, type Wanted } from './works.ts';

const work = (title: string, fields: Partial<StoreWork> = {}): StoreWork => ({
  ...{ id: 1, title, kind: 'overlay', kindLabel: '', price: 0, plan: 'once', platforms: ['tiktok', 'youtube'] },
  ...{ runs: 'web', uses: 0, isNew: false, publishedAt: 0, owned: false },
  ...fields,
});
const WORKS = [
  work('rain', { uses: 5, publishedAt: 1, price: 500, by: 'Hanabi', shop: 1 }),
  work('race', { uses: 5, publishedAt: 2, kind: 'game', platforms: ['tiktok'] }),
  work('boss', { uses: 9, kind: 'exe', runs: 'pc', price: 100, description: 'for the PC' }),
  work('clock', { publishedAt: 9 }),
];

test.each<[wanted: Partial<Wanted>, sort: Parameters<typeof findWorks>[2], found: string]>([
  [{}, 'pop', 'boss race rain clock'],
  [{}, 'lo', 'race clock boss rain'],
  [{}, 'hi', 'rain boss race clock'],
  [{ kind: 'game' }, 'nw', 'race boss'],
  [{ sites: ['youtube', 'tiktok'], price: 'free' }, 'nw', 'clock'],
  [{ run: 'pc', price: 'paid' }, 'nw', 'boss'],
  [{ words: 'HANABI' }, 'nw', 'rain'],
  // One piece with its spaces: over the border between title and description too.
  [{ words: 'boss for' }, 'nw', 'boss'],
  [{ words: 'for boss' }, 'nw', ''],
  [{ shop: 1 }, 'nw', 'rain'],
])('of all works %o by "%s" finds "%s"', (wanted, sort, found) => {
  const titles = findWorks(WORKS, { ...ALL, ...wanted }, sort).map(({ title }) => title);
  expect(titles.join(' ')).toBe(found);
});

test('only what is used is recommended, and a price says when it is paid', () => {
  expect(mostUsedOf(WORKS).map(({ title }) => title)).toEqual(['boss', 'rain', 'race']);
  expect(priceText({ price: 1200, plan: 'month' })).toBe('¥1,200/月');
});

test.each<[fields: Partial<StoreWork>, inList: string, amongOwned: string]>([
  [{ owned: true }, '✓ 手に入れた', '配信に出す'],
  [{ owned: true, kind: 'exe' }, '✓ 手に入れた', '落とす'],
  [{ owned: true, sub: { paused: true, cancelAt: 0 } }, 'お支払いを直す', 'お支払いを直す'],
  [{ shop: 7, price: 500 }, '配信に出す', '配信に出す'],
  [{ price: 500 }, '¥500 で手に入れる', '¥500 で手に入れる'],
  [{}, '無料で手に入れる', '無料で手に入れる'],
])('a work with %o offers "%s", and among the streamer\'s own "%s"', (fields, ...labels) => {
  const labelAt = (at: 'list' | 'owned') => tileButton(work('rain', fields), { at, me: 7, isBusy: false }).label;
  expect([labelAt('list'), labelAt('owned')]).toEqual(labels);
});
