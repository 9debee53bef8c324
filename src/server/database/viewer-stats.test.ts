/*
 * Viewer totals are checked by feeding events in and reading the stored rows back, mostly through
 * a database opened afresh in a temporary folder for each test. Where a test needs a full disk, a
 * missing table or a set to hang tallies on, it opens a connection of its own with better-sqlite3,
 * to the same data.db or in memory. The last test turns to the tallies kept for each set.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Config } from '../config.ts';
import { type Database, openDatabase } from './index.ts';
import { createViewerStats } from './viewer-stats.ts';

let folder: string;
let db: Database;
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  folder = mkdtempSync(join(tmpdir(), 'viewers-'));
  db = openDatabase({ config: { USER_DATA: folder, MEMBER_SITE_URL: '' } as Config });
});
afterEach(() => rmSync(folder, { recursive: true }));

const top = (count: unknown, metric?: string) => db.getTopViewers(count, metric).map(({ viewer_id }) => viewer_id);

test('every event of a viewer counts in one row, with the last name and the last picture that came', () => {
  db.addViewerLike('v', 'Old', 'https://a.example/1.png', 15);
  db.addViewerGift('v', 'New', 'https://a.example/2.png', 500);
  // The amount may be text: 500 + '100' gives 600. The empty picture leaves the stored one alone.
  db.addViewerGift('v', 'New', '', '100');
  db.addViewerComment('v', '', null, 1);
  const row = { viewer_id: 'v', nickname: null, avatar_url: 'https://a.example/2.png' };
  const expected = [{ ...row, gift_total: 600, like_total: 15, comment_total: 1 }];
  expect(db.getViewerStatsAll()).toEqual(expected);

  // Each of these ends up as nothing to add, so the call returns before it writes and 'w' never
  // gets a row.
  for (const amount of [0, -5, Number.NaN, 'x', undefined, {}, Infinity]) db.addViewerLike('w', 'W', '', amount);
  for (const unknown of ['', null, undefined]) db.addViewerGift(unknown, 'W', '', 5);
  expect(db.getViewerStatsAll()).toEqual(expected);
});

test('the ranking lists who has something, ties by id as text, and takes any count', () => {
  // As text '123' comes before '45', though as numbers 45 would lead. The numeric id is stored as
  // text too.
  for (const [id, coins] of [
    ['45', 300],
    [123, 300],
    ['9', 1000],
  ] as const)
    db.addViewerGift(id, '', '', coins);
  db.addViewerLike('likes', '', '', 1);
  expect(top(50)).toEqual(['9', '123', '45']);
  // 2.9 is rounded down to 2, and an unknown metric ranks by gifts.
  for (const count of [2, 2.9, '2']) expect(top(count, 'other')).toEqual(['9', '123']);
  for (const count of [Infinity, 1e300]) expect(top(count, 'like')).toEqual(['likes']);
  // 0.5 rounds down to 0, and NaN is not above 0 either, so no query runs.
  for (const count of [0, 0.5, -1, -Infinity, Number.NaN, 'x', undefined]) expect(top(count)).toEqual([]);
});

test('a ranking that is reset leaves the others, and forgets viewers who count nowhere', () => {
  db.addViewerLike('both', '', '', 3);
  db.addViewerGift('both', '', '', 10);
  db.addViewerLike('likes', '', '', 5);
  db.zeroViewerMetric('like');
  expect(db.getViewerStatsAll()).toMatchObject([{ viewer_id: 'both', gift_total: 10, like_total: 0 }]);
  // Without a metric the gifts are reset. That was the last total 'both' had, so its row goes as
  // well.
  db.zeroViewerMetric();
  expect(db.getViewerStatsAll()).toEqual([]);
});

test('who was counted by name alone is one viewer with whom the name turns out to be, and nobody else is', () => {
  db.addViewerGift('ミカ', 'ミカ', 'https://a.example/1.png', 10);
  db.joinViewer('ミカ', 'UC-mika');
  db.addViewerComment('UC-mika', 'ミカ', '', 2);
  // After the join, a gift by name alone starts a new row, which the next join adds to the first:
  // 10 + 5 = 15.
  db.addViewerGift('ミカ', 'ミカ', '', 5);
  // On another platform, and the other one has named himself after that id.
  db.addViewerGift('7123', 'ren', '', 300);
  for (const name of ['ミカ', '7123', 'nobody']) db.joinViewer(name, 'UC-mika');
  // Who has named himself after his own id.
  db.addViewerGift('UC-ken', 'UC-ken', '', 20);
  // The row is deleted before its totals are added under the new id, so joining an id to itself
  // keeps 20 and doesn't double it.
  db.joinViewer('UC-ken', 'UC-ken');
  expect(db.getViewerStatsAll()).toMatchObject([
    { viewer_id: '7123', gift_total: 300 },
    { viewer_id: 'UC-ken', gift_total: 20 },
    { viewer_id: 'UC-mika', avatar_url: 'https://a.example/1.png', gift_total: 15, comment_total: 2 },
  ]);
});

test('what a full disk refuses is added once there is room', () => {
  const connection = new BetterSqlite3(join(folder, 'data.db'));
  const viewers = createViewerStats(connection);
  const long = 'N'.repeat(100_000);
  connection.pragma('max_page_count = 1'); // It is as large as it may be.
  // Both gifts fail but are remembered as one sum, 500 + 100.
  for (const coins of [500, 100]) expect(() => viewers.addViewerGift('v', long, '', coins)).toThrow('full');
  expect(() => viewers.addViewerLike('v', long, '', 3)).toThrow('full');
  connection.pragma('max_page_count = 100000');
  // The first comment that succeeds also writes what was missed. The second shows that nothing is
  // added twice.
  for (let time = 0; time < 2; time++) viewers.addViewerComment('w', '', '', 1);
  const [v, w] = viewers.getViewerStatsAll();
  expect(v).toMatchObject({ viewer_id: 'v', gift_total: 600, like_total: 3 });
  expect(w).toMatchObject({ viewer_id: 'w', comment_total: 2 });
  connection.close();
});

test('without its table nothing is counted and nothing fails', () => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  // An empty database has no viewer_stats, so preparing fails and every later call does nothing or
  // gives an empty list.
  const viewers = createViewerStats(new BetterSqlite3(':memory:'));
  expect(error).toHaveBeenCalledExactlyOnceWith('[viewer-stats] prepare に失敗:', expect.any(Error));
  viewers.addViewerGift('v', '', '', 5);
  viewers.zeroViewerMetric('like');
  viewers.deleteViewerStats();
  expect([viewers.getTopViewers(5), viewers.getViewerStatsAll()]).toEqual([[], []]);
});

test("each of a set's tallies is stored for itself, and one of a set that is gone not at all", () => {
  // The tallies need an existing set; the first one inserted gets id 1.
  const file = new BetterSqlite3(join(folder, 'data.db'));
  file.exec("INSERT INTO sets (name) VALUES ('a')");
  file.close();
  db.setWinDelta(1, 3);
  db.setWin(1, 7);
  db.setWin(1, '8');
  db.setGoalDelta(1, 'x');
  // The functions are called detached from `db`, so they must not depend on `this`.
  for (const set of [db.setWin, db.setWinDelta, db.setGoalDelta]) set(99, 5);
  const tallies = () => [db.getAllWins(), db.getAllWinDeltas(), db.getAllGoalDeltas()];
  expect(tallies()).toEqual([8, 3, 0].map((value) => [{ set_id: 1, value }]));
  db.deleteWin(1);
  expect(tallies()).toEqual([[], [{ set_id: 1, value: 3 }], [{ set_id: 1, value: 0 }]]);
});
