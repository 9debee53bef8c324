import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { expect, test, vi } from 'vitest';
import type { Config } from '../config.ts';
import { openDatabase } from './index.ts';
import { canonicalRemoteId, overlayRemoteKey } from './remote-ids.ts';

test("the site's ids have one form, whatever they arrive as", () => {
  const ids = [2, '2.0', '2.00', '-3.0', '2.5', 'S1', '007', null, undefined];
  expect(ids.map(canonicalRemoteId)).toEqual(['2', '2', '2', '-3', '2.5', 'S1', '007', null, null]);
  expect(overlayRemoteKey('41.0', 0)).toBe('41:0');
  expect([overlayRemoteKey(41, undefined), overlayRemoteKey(null, 3)]).toEqual([null, null]);
});

test("rows are found by the site's id, deleted ones too", () => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  const folder = mkdtempSync(join(tmpdir(), 'remote-ids-'));
  const db = openDatabase({ config: { USER_DATA: folder, MEMBER_SITE_URL: '' } as Config });
  const file = new BetterSqlite3(join(folder, 'data.db'));
  file.exec(`
    INSERT INTO sets (name, remote_id, deleted_at) VALUES ('a', '41', 'then'), ('local', NULL, NULL);
    INSERT INTO actions (set_id, remote_id, deleted_at) VALUES (1, '5', 'then');
    INSERT INTO overlay_profiles (set_id, name, remote_id) VALUES (1, 'slot', '41:0');
    INSERT INTO flags (name, remote_id, deleted_at) VALUES ('live', '8', NULL), ('gone', '9', 'then');
  `);
  file.close();
  expect(db.findSetByRemoteId(41)).toMatchObject({ id: 1, name: 'a', deleted_at: 'then' });
  expect(db.findActionByRemoteId('5')).toMatchObject({ id: 1, set_id: 1, deleted_at: 'then' });
  expect(db.findOverlayProfileByRemoteId('41:0')).toMatchObject({ id: 1, name: 'slot' });
  for (const id of ['', null, undefined, '6']) expect(db.findActionByRemoteId(id)).toBeNull();
  expect([1, 2, 3].map(db.getLocalSetRemoteId)).toEqual(['41', null, null]);
  expect([1, 2, 3].map(db.getLocalFlagRemoteId)).toEqual(['8', null, null]);
  rmSync(folder, { recursive: true });
});
