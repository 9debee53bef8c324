import { copyFileSync, rmSync } from 'node:fs';
import BetterSqlite3 from 'better-sqlite3';
import type { Config } from '../../src/server/config.ts';
import { openDatabase } from '../../src/server/database/index.ts';
import { cleanUp, testFolder } from '../server.ts';
import { type Figure, inTurn } from './figure.ts';

const SETS = 20;
const TABLES = ['sets', 'overlay_profiles', 'flags', 'roulettes', 'actions'];

/** Storing the whole of a large account, as its first pull brings it. The live events wait meanwhile. */
export async function measureSitePull(): Promise<Figure[]> {
  const folder = testFolder();
  const [path, empty] = [`${folder}/data.db`, `${folder}/empty.db`];
  const open = () => openDatabase({ config: { USER_DATA: folder, MEMBER_SITE_URL: '' } as Config });
  open();
  new BetterSqlite3(path).exec(`VACUUM INTO '${empty}'`).close();
  const startEmpty = () => {
    for (const end of ['', '-wal', '-shm']) rmSync(path + end, { force: true });
    copyFileSync(empty, path);
  };

  const answer = JSON.parse(JSON.stringify(largeAccount()));
  const apply = async () => {
    startEmpty();
    const db = open();
    const began = performance.now();
    db.applySyncPull(answer, console.warn);
    return performance.now() - began;
  };

  await apply();
  const filled = new BetterSqlite3(path);
  const stored = TABLES.map((table) => {
    const select = filled.prepare(`SELECT * FROM ${table}`);
    const columns = select.columns().map(({ name }) => name);
    const sql = `INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`;
    return { sql, rows: select.raw().all() };
  });
  filled.close();
  const insert = async () => {
    startEmpty();
    const file = new BetterSqlite3(path);
    file.pragma('journal_mode = WAL');
    const began = performance.now();
    file.transaction(() => {
      for (const { sql, rows } of stored) {
        const statement = file.prepare(sql);
        for (const row of rows) statement.run(row);
      }
    })();
    const took = performance.now() - began;
    file.close();
    return took;
  };

  const cost = await inTurn(25, apply, insert);
  await cleanUp();
  const count = stored.reduce((sum, { rows }) => sum + rows.length, 0);
  return [{ name: `Storing a pull of ${count} rows`, unit: 'ms', ...cost, aim: 2 }];
}

function largeAccount() {
  const sets = Array.from({ length: SETS }, (_, id) => ({ id, name: `set ${id}`, active_overlay_slot: 0, rev: 1 }));
  return {
    sets,
    overlay_settings: sets.flatMap(({ id }) =>
      [0, 1, 2, 3, 4].map((slot) => ({ set_id: id, slot, name: `slot ${slot}`, settings: { winGoal: 9 }, rev: 2 })),
    ),
    flags: Array.from({ length: 20 }, (_, id) => ({ id, name: `flag ${id}`, color: '#22c55e', rev: 3 })),
    roulettes: sets.map(({ id }) => ({ id, set_id: id, name: 'roulette', rev: 4 })),
    actions: Array.from({ length: 4840 }, (_, id) => ({
      id,
      set_id: id % SETS,
      name: `rule ${id}`,
      platform: 'tiktok',
      trigger_json: { type: 'gift', data: { giftMode: 'specific', giftName: 'Rose', giftId: 5655 } },
      device: 'minecraft',
      params_json: {
        steps: [
          { type: 'command', command: 'summon creeper ~ ~ ~', repeat: 3, stepIntervalMs: 200 },
          { type: 'wait', sec: 1 },
          { type: 'roulette', rouletteTagId: id % SETS, seconds: 8 },
        ],
        flagId: id % 20,
        sound: { url: 'https://site.example/boom.mp3', name: 'boom', volume: 50 },
        image: '/oi/boom.png',
      },
      sort_order: id,
      rev: 5 + id,
    })),
  };
}
