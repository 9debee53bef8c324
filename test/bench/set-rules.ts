import BetterSqlite3 from 'better-sqlite3';
import type { Config } from '../../src/server/config.ts';
import { openDatabase } from '../../src/server/database/index.ts';
import { cleanUp, testFolder } from '../server.ts';
import { type Figure, inTurn } from './figure.ts';

const RULES = 200;

/** What every live event does first: asking for the rules of the set. */
export async function measureSetRules(): Promise<Figure[]> {
  const folder = testFolder();
  const db = openDatabase({ config: { USER_DATA: folder, MEMBER_SITE_URL: '' } as Config });
  const setId = db.createActionSet(1, 'bench');
  for (let giftId = 1; giftId <= RULES; giftId++) {
    const steps = [
      { type: 'command', command: 'summon tnt ~ ~ ~', repeat: 3 },
      { type: 'wait', sec: 1 },
    ];
    const audio = { url: 'https://site.example/boom.mp3', name: 'boom', volume: 50 };
    db.saveActionV2(1, { setId, name: `rule ${giftId}`, triggerData: { giftId, count: 1 }, steps, audio });
  }
  const file = new BetterSqlite3(`${folder}/data.db`);
  const select = file.prepare<[number], Record<string, string>>(
    'SELECT * FROM actions WHERE set_id = ? AND deleted_at IS NULL ORDER BY sort_order, id',
  );
  const bare = () =>
    select.all(setId).map((row) => {
      const read = (column: string) => JSON.parse(row[column] ?? 'null');
      return { ...row, trigger: read('trigger_json'), params: read('params_json'), audio: read('audio') };
    });

  const first = await inTurn(
    500,
    async () => {
      db.setActionEnabled(1, true);
      return microseconds(() => db.getActionsForSet(setId));
    },
    async () => microseconds(bare),
  );
  const kept = await inTurn(
    500,
    async () => microseconds(() => db.getActionsForSet(setId)),
    async () => microseconds(bare),
  );
  file.close();
  await cleanUp();
  return [
    { name: `Rules of a set with ${RULES}, after a change`, unit: 'µs', ...first, aim: 1.3 },
    { name: `Rules of a set with ${RULES}, unchanged`, unit: 'µs', ...kept, aim: 0.05 },
  ];
}

function microseconds(work: () => unknown): number {
  const began = performance.now();
  work();
  return (performance.now() - began) * 1000;
}
