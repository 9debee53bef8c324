import { textOf } from '../../rules/text.ts';
import { textOrNull } from './columns.ts';
import type { Connection } from './connection.ts';

/** What the other files of this folder do with the rows of `sets`. */
export interface SetRows {
  /** A deleted one too. */
  findSetRow(setId: number): SetRow | undefined;
  /** Adds an empty set and gives its id. The labels say what it was made from; nothing looks them up. */
  addSetRow(name: unknown, labels?: { categoryName: unknown; templateName: unknown; categoryIconUrl: unknown }): number;
  /** Records that a set was edited just now, which moves it up in the list. */
  touchSet(setId: number | null | undefined): void;
}

export interface SetRow {
  id: number;
  name: string;
  template_id: number | null;
  category_id: number | null;
  category_name: string | null;
  template_name: string | null;
  category_icon_url: string | null;
  server_spec: string | null;
  source_template_id: number | null;
  active_overlay_profile_id: number | null;
  is_favorite: 0 | 1;
  created_at: string;
  updated_at: string;
  deleted_at: string | null;
  /** It is the set of another member, who isn't signed in. */
  away_with: string | null;
}

export function createSetRows(connection: Connection): SetRows {
  const find = connection.prepare<[number], SetRow>('SELECT * FROM sets WHERE id = ?');
  const insert = connection.prepare<[string, ...(string | null)[]]>(
    'INSERT INTO sets (name, category_name, template_name, category_icon_url) VALUES (?, ?, ?, ?)',
  );
  const touch = connection.prepare<[number]>("UPDATE sets SET updated_at = datetime('now','localtime') WHERE id = ?");
  return {
    findSetRow: (setId) => find.get(setId),
    addSetRow(name, labels) {
      const texts = [labels?.categoryName, labels?.templateName, labels?.categoryIconUrl].map(textOrNull);
      return Number(insert.run(textOf(name ?? ''), ...texts).lastInsertRowid);
    },
    touchSet(setId) {
      if (setId) touch.run(setId);
    },
  };
}
