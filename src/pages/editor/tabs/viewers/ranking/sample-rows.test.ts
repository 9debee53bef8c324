/*
 * Checks the invented viewer list against fixed numbers, which hold from run to run because coins
 * and the rest come from a table and a formula, not from chance.
 */
import { expect, test } from 'vitest';
import { sampleList } from './sample-rows.ts';

const list = (wanted: Partial<Parameters<typeof sampleList>[2]> = {}) =>
  sampleList('2026-03-02', (text) => text, { site: '', sort: 'coins', search: '', ...wanted });

test('filters and orders work on the sample as on real viewers', () => {
  const all = list();
  expect(all.summary).toEqual({ coins: 136_340, viewers: 12, comments: 1646, likes: 42_590 });
  expect(all.sites).toEqual({
    tiktok: { viewers: 6 },
    youtube: { viewers: 3 },
    twitch: { viewers: 2 },
    kick: { viewers: 1 },
  });
  // 52340 / 1.62 is 32308.6, rounded to tens 32310. That / 64 gives 505 gifts, and / 130 gives 249
  // of the top gift.
  expect(all.rows[1]).toMatchObject({ coins: 32_310, gifts: 505, lastDay: '2026-03-01', topGift: { count: 249 } });

  const found = list({ search: '@Sample1' });
  expect(found.rows.map(({ uniqueId }) => uniqueId)).toEqual(['sample1', 'sample10', 'sample11', 'sample12']);
  const youtube = list({ site: 'youtube', sort: 'comments' });
  expect(youtube.summary).toEqual({ coins: 23_520, viewers: 3, comments: 506, likes: 15_100 });
  expect(youtube.rows.map(({ comments }) => comments)).toEqual([410, 60, 36]);
  // Two people came on 7 days, so their coins decide who stands first.
  expect(
    list({ sort: 'days' })
      .rows.slice(0, 3)
      .map(({ days, coins }) => [days, coins]),
  ).toEqual([
    [7, 52_340],
    [7, 19_940],
    [6, 32_310],
  ]);
});
