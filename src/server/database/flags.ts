import type { Flag } from '../../rules/records.ts';
import { cutText, textOf } from '../../rules/text.ts';
import { asList, colorOr } from '../../rules/values.ts';
import type { Connection } from './connection.ts';

/** The streamer's categories of rules, one list for all sets. Deleted ones and another member's are not found. */
export interface Flags {
  getFlags(): Flag[];
  getFlagById(id: number): Flag | null;
  createFlag(name: unknown, color: unknown): number;
  updateFlag(id: number, name: unknown, color: unknown): void;
  reorderFlags(orderedIds: unknown): void;
  /** Its rules stay, without a flag. */
  deleteFlag(id: number): void;
}

/** Also for who brings in rules that name their flag. */
export interface FlagFinder {
  /** A flag that exists keeps its colour. Null without a name. */
  findOrCreateFlagByName(name: unknown, color: unknown): number | null;
}

interface FlagRow {
  id: number;
  name: string;
  color: string;
  sort_order: number;
}

export const FLAG_DEFAULT_COLOR = '#c0392b';

export function createFlags(connection: Connection): Flags & FlagFinder {
  const here = 'deleted_at IS NULL AND away_with IS NULL';
  const live = connection.prepare<[], FlagRow>(`SELECT * FROM flags WHERE ${here} ORDER BY sort_order, id`);
  const byId = connection.prepare<[number], FlagRow>(`SELECT * FROM flags WHERE id = ? AND ${here}`);
  const byName = connection
    .prepare<[string], number>(`SELECT id FROM flags WHERE name = ? AND ${here} ORDER BY id`)
    .pluck();
  const append = connection.prepare<[string, string]>(
    `INSERT INTO flags (name, color, sort_order)
     SELECT ?, ?, coalesce(max(sort_order), 0) + 1 FROM flags WHERE ${here}`,
  );
  const update = connection.prepare<[string, string, number]>('UPDATE flags SET name = ?, color = ? WHERE id = ?');
  const setOrder = connection.prepare<[number, number]>('UPDATE flags SET sort_order = ? WHERE id = ?');
  const clearFromActions = connection.prepare<[number]>('UPDATE actions SET flag_id = NULL WHERE flag_id = ?');
  const softDelete = connection.prepare<[number]>(
    "UPDATE flags SET deleted_at = datetime('now','localtime') WHERE id = ?",
  );

  const flags: Flags & FlagFinder = {
    getFlags: () => live.all().map(parseFlag),
    getFlagById(id) {
      const row = byId.get(id);
      return row ? parseFlag(row) : null;
    },
    createFlag(name, color) {
      return Number(append.run(flagName(name), normalizeFlagColor(color)).lastInsertRowid);
    },
    updateFlag(id, name, color) {
      update.run(flagName(name), normalizeFlagColor(color), id);
    },
    reorderFlags: connection.transaction((orderedIds) => {
      for (const [place, id] of asList(orderedIds).entries()) setOrder.run(place + 1, Number(id));
    }),
    deleteFlag: connection.transaction((id) => {
      clearFromActions.run(id);
      softDelete.run(id);
    }),
    findOrCreateFlagByName(rawName, color) {
      const name = flagName(rawName);
      return name ? (byName.get(name) ?? flags.createFlag(name, color)) : null;
    },
  };
  return flags;
}

/** Roulettes follow the same rule. */
export function normalizeFlagColor(color: unknown): string {
  return colorOr(color, FLAG_DEFAULT_COLOR);
}

function parseFlag(row: FlagRow): Flag {
  return { id: row.id, name: row.name, color: row.color, sortOrder: row.sort_order };
}

function flagName(name: unknown): string {
  return cutText(textOf(name ?? ''), 60);
}
