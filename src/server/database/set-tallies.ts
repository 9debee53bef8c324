import { numberOr } from '../../rules/values.ts';
import type { Connection } from './connection.ts';

/** The numbers behind a set's "wins / goal" display. Who shows them adds them up; here they only outlive a restart. */
export interface SetTallies {
  /** What was added to the goal for now; the goal itself is a setting of the set's looks. */
  getAllGoalDeltas(): Tally[];
  setGoalDelta(setId: number, value: unknown): void;
  deleteGoalDelta(setId: number): void;
  /** The wins as the game last reported them. */
  getAllWins(): Tally[];
  setWin(setId: number, value: unknown): void;
  deleteWin(setId: number): void;
  /** The wins added by hand or by a rule, kept apart so that the game's next report doesn't erase them. */
  getAllWinDeltas(): Tally[];
  setWinDelta(setId: number, value: unknown): void;
  deleteWinDelta(setId: number): void;
}

export interface Tally {
  set_id: number;
  value: number;
}

export function createSetTallies(connection: Connection): SetTallies {
  const goalDeltas = tallyTable(connection, 'set_goal_delta');
  const wins = tallyTable(connection, 'set_win');
  const winDeltas = tallyTable(connection, 'set_win_delta');
  return {
    getAllGoalDeltas: goalDeltas.getAll,
    setGoalDelta: goalDeltas.set,
    deleteGoalDelta: goalDeltas.remove,
    getAllWins: wins.getAll,
    setWin: wins.set,
    deleteWin: wins.remove,
    getAllWinDeltas: winDeltas.getAll,
    setWinDelta: winDeltas.set,
    deleteWinDelta: winDeltas.remove,
  };
}

function tallyTable(connection: Connection, table: 'set_goal_delta' | 'set_win' | 'set_win_delta') {
  const all = connection.prepare<[], Tally>(`SELECT set_id, value FROM ${table}`);
  // The set is looked up, since a live event may still count for one that is gone: then there is nothing to store.
  const write = connection.prepare<[number, number]>(
    `INSERT INTO ${table} (set_id, value) SELECT id, ? FROM sets WHERE id = ?
     ON CONFLICT (set_id) DO UPDATE SET value = excluded.value`,
  );
  const remove = connection.prepare<[number]>(`DELETE FROM ${table} WHERE set_id = ?`);
  return {
    getAll: () => all.all(),
    set(setId: number, value: unknown) {
      write.run(numberOr(value, 0), setId);
    },
    remove(setId: number) {
      remove.run(setId);
    },
  };
}
