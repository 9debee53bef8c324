import { fork } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import BetterSqlite3 from 'better-sqlite3';
import { afterEach, expect, test, vi } from 'vitest';
import type { Config } from '../src/server/config.ts';
import { openDatabase } from '../src/server/database/index.ts';
import { cleanUp, testFolder } from './server.ts';

afterEach(cleanUp);

const CUTS = 6;

test('a power cut at any moment leaves every set whole', async () => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  const computers = Array.from({ length: 4 }, async () => {
    const folder = testFolder();
    for (let cut = 0; cut < CUTS; cut++) {
      await writeUntilKilled(folder);
      checkSets(folder);
    }
    return openDatabase({ config: { USER_DATA: folder, MEMBER_SITE_URL: '' } as Config }).getSyncCursor();
  });
  // Nothing that was stored before a cut is lost by it.
  expect(Math.min(...(await Promise.all(computers)))).toBeGreaterThanOrEqual(CUTS);
});

async function writeUntilKilled(USER_DATA: string) {
  const child = fork(join(import.meta.dirname, 'writing-process.ts'), {
    env: { ...process.env, USER_DATA },
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  });
  await once(child, 'message');
  await sleep(Math.random() * 70);
  child.kill('SIGKILL');
  expect(await once(child, 'exit')).toEqual([null, 'SIGKILL']);
}

/** The pulled set and the last copies: what was written before them was checked after an earlier cut, or long whole. */
function checkSets(folder: string) {
  const file = new BetterSqlite3(join(folder, 'data.db'));
  expect([file.pragma('integrity_check', { simple: true }), file.pragma('foreign_key_check')]).toEqual(['ok', []]);
  const ids = file.prepare<[], number>('SELECT id FROM sets ORDER BY id = 1 DESC, id DESC LIMIT 4').pluck().all();
  file.close();

  const db = openDatabase({ config: { USER_DATA: folder, MEMBER_SITE_URL: '' } as Config });
  for (const id of ids) {
    const name = db.getActionSetById(id)?.name.replace(' のコピー', '');
    if (id === 1) expect(name).toBe(String(db.getSyncCursor()));
    const slots = db.getOverlayProfiles(id);
    expect(slots.map((slot) => slot.name)).toEqual(Array(5).fill(name));
    expect(db.getActiveOverlayProfileId(id)).toBe(slots[0]?.id);
    const [roulette] = db.getRoulettesForSet(id);
    expect([roulette?.name, db.getRouletteGifts(roulette?.id ?? 0)]).toEqual([name, [name, 'Rose', 'Lion']]);

    const actions = db.getActionsForSet(id);
    const rules = actions.filter((action) => action.name !== 'saved');
    expect(rules.map((rule) => rule.name)).toEqual(Array(20).fill(name));
    expect(rules.every(({ steps }) => steps?.[0]?.rouletteTagId === roulette?.id)).toBe(true);
    // A rule that is put between others moves those behind it.
    expect(new Set(actions.map(({ sortOrder }) => sortOrder)).size).toBe(actions.length);
  }
}
