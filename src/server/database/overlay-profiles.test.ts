import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Config } from '../config.ts';
import { type Database, openDatabase } from './index.ts';

let folder: string;
let file: BetterSqlite3.Database;
let db: Database;
const open = () => openDatabase({ config: { USER_DATA: folder, MEMBER_SITE_URL: '' } as Config });
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  folder = mkdtempSync(join(tmpdir(), 'overlay-'));
  db = open();
  file = new BetterSqlite3(join(folder, 'data.db'));
  file.exec("INSERT INTO sets (name, updated_at) VALUES ('a', '2020-01-01 00:00:00'), ('b', '')");
});
afterEach(() => {
  file.close();
  rmSync(folder, { recursive: true });
});

const names = (setId: number) => db.getOverlayProfiles(setId).map(({ name }) => name);

test('a set has at most five profiles, and a deleted one makes room', () => {
  db.createDefaultOverlayProfiles(1);
  const [first, second] = db.getOverlayProfiles(1);
  if (!first || !second) throw new Error('no profiles');
  expect(db.getActiveOverlayProfileId(1)).toBe(first.id);
  expect(db.createOverlayProfile(1, 'sixth', {})).toBeNull();

  db.deleteOverlayProfile(second.id, 2);
  expect(db.countOverlayProfiles(1)).toBe(5);
  db.deleteOverlayProfile(second.id, 1);
  expect([db.getOverlayProfileById(second.id), db.getOverlayProfileRawSettings(second.id)]).toEqual([null, null]);
  expect(db.createOverlayProfile(1, '', { winGoal: 8 })).toEqual(expect.any(Number));
  expect(names(1)).toEqual(['枠1', '枠3', '枠4', '枠5', '新しいプロファイル']);
  expect(db.getOverlayProfiles(1)[4]?.settings).toMatchObject({ winGoal: 8, barHeight: 150 });
  expect(file.prepare('SELECT updated_at FROM sets WHERE id = 1').pluck().get()).toBe('2020-01-01 00:00:00');
});

test('a changed profile marks its set edited; unreadable settings read as the defaults', () => {
  const id = db.createOverlayProfile(1, 'mine', {}) ?? 0;
  db.updateOverlayProfile(id, 2, 'of another set', {});
  expect(names(1)).toEqual(['mine']);
  db.updateOverlayProfile(id, 1, `${'x'.repeat(59)}🎁`, { barHeight: 9999 });
  expect(db.getOverlayProfileById(id)).toMatchObject({ name: 'x'.repeat(59), settings: { barHeight: 400 } });
  expect(file.prepare('SELECT updated_at FROM sets WHERE id = 1').pluck().get()).not.toBe('2020-01-01 00:00:00');

  const store = file.prepare('UPDATE overlay_profiles SET settings = ?');
  store.run('{"rankCount":3}');
  expect(db.getOverlayProfileRawSettings(id)).toEqual({ rankCount: 3 });
  store.run('{"barHei');
  expect(db.getOverlayProfileRawSettings(id)).toEqual({});
  expect(db.getOverlayProfileById(id)?.settings.barHeight).toBe(150);
});

test('sets without profiles are given theirs once in the life of a file', () => {
  open();
  expect(names(1)).toEqual([]);

  file.exec("DELETE FROM app_settings; UPDATE sets SET deleted_at = 'x' WHERE id = 2");
  db.createOverlayProfile(1, 'mine', {});
  file.exec("INSERT INTO sets (name) VALUES ('c')");
  open();
  expect([1, 2, 3].map((id) => names(id).length)).toEqual([1, 0, 5]);
});

test('the account keeps one record of looks, and another account without one sees it', () => {
  expect(db.getAccountOverlaySettings()).toMatchObject({ myScreenActive: 0, rankings: { gift: { rankCount: 6 } } });
  expect(db.setAccountOverlaySettings(null, {})).toBeNull();
  for (const [id, myScreenActive] of [
    [7, 1],
    [3, 2],
    [7, 4],
  ] as const) {
    const stored = db.setAccountOverlaySettings(id, { myScreenActive, unknown: 1 });
    expect(db.getAccountOverlaySettings(id)).toEqual(stored);
  }
  const active = [7, 3, 99, null, undefined].map((id) => db.getAccountOverlaySettings(id).myScreenActive);
  expect(active).toEqual([4, 2, 2, 2, 2]);
});
