/*
 * Builds a viewer list of invented people in the form of the member site's own answer. Each line
 * of the table becomes a row, and the rows then pass through the site filter, the search and the
 * sort. The figures belong to different stages of that path: counts by site come before the
 * filters, totals after the site filter, and the number of matches after the search.
 */
import { shiftDay } from '../../../../../rules/days.ts';
import type { ViewerList, ViewerRow, ViewerSite } from '../../../../../rules/editor/viewer-records.ts';
import { createSamplePeople } from '../../../../../rules/overlay/sample-people.ts';
import { searchable } from '../../../../../rules/text.ts';
import type { Sort } from '../conditions.ts';

/** What each has besides coins, which become fewer from one to the next. */
const PEOPLE: readonly [site: ViewerSite, comments: number, likes: number, days: number, gift: string][] = [
  ['tiktok', 320, 9000, 7, 'Rose'],
  ['tiktok', 88, 2000, 6, 'Doughnut'],
  ['youtube', 410, 12_000, 7, 'TikTok'],
  ['tiktok', 51, 300, 3, 'Finger Heart'],
  ['twitch', 230, 4800, 5, 'Rose'],
  ['tiktok', 140, 6100, 6, ''],
  ['youtube', 36, 700, 2, 'Doughnut'],
  ['kick', 95, 1500, 4, 'Rose'],
  ['tiktok', 12, 90, 1, ''],
  ['youtube', 60, 2400, 3, 'TikTok'],
  ['tiktok', 180, 3300, 5, ''],
  ['twitch', 24, 400, 2, 'Rose'],
];

interface Wanted {
  site: ViewerSite | '';
  sort: Sort;
  search: string;
}

/** What somebody who never was live sees in place of an empty list. Filters and orders work on it as on a real one. */
export function sampleList(today: string, translate: (text: string) => string, wanted: Wanted): ViewerList {
  const { site, sort, search } = wanted;
  const samples = createSamplePeople(Math.random, translate);
  const everybody = PEOPLE.map(([platform, comments, likes, days, gift], index): ViewerRow => {
    // Coins fall by a factor of 1.62 from one to the next: 52340, 32310, 19940. Gifts and the top
    // gift's count are derived from them, with 1 as the least.
    const coins = Math.round(52_340 / 1.62 ** index / 10) * 10;
    const count = Math.max(1, Math.round(coins / 130));
    return {
      ...samples.person(index),
      platform,
      coins,
      gifts: Math.max(1, Math.round(coins / 64)),
      comments,
      likes,
      days,
      lastDay: shiftDay(today, -(index % 4)),
      topGift: gift ? { name: gift, count } : null,
    };
  });
  const ofSite = everybody.filter(({ platform }) => !site || platform === site);
  // Handles stand in the rows without @, so it is taken off before comparing. An empty search
  // leaves an empty text, which any string includes, so nobody is dropped.
  const text = searchable(search).replace(/^@+/, '');
  const rows = ofSite
    .filter(({ nickname, uniqueId }) => searchable(`${nickname} ${uniqueId}`).includes(text))
    .sort((a, b) => b[sort] - a[sort] || b.coins - a.coins);
  // Sums go over the chosen site's people, whatever the search has found.
  const sumOf = (name: 'coins' | 'comments' | 'likes') => ofSite.reduce((sum, row) => sum + row[name], 0);
  const sites: Partial<Record<ViewerSite, { viewers: number }>> = {};
  for (const [platform] of PEOPLE) sites[platform] = { viewers: (sites[platform]?.viewers ?? 0) + 1 };
  return {
    rows,
    summary: { coins: sumOf('coins'), viewers: ofSite.length, comments: sumOf('comments'), likes: sumOf('likes') },
    sites,
    matched: rows.length,
    today,
  };
}
