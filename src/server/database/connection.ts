import { closeSync, openSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { errorText } from '../../common/error-text.ts';

/** The one connection to the file. Only this folder uses it; everybody else asks the face in `index.ts`. */
export type Connection = BetterSqlite3.Database;

const NO_FOLDER = `USER_DATA が未設定です。data.db の場所が決まらないため起動を中止しました。
通常はアプリ本体から起動してください。データの場所は自動で渡されます。
サーバーだけを起動する場合は、環境変数 USER_DATA にユーザーデータのフォルダを指定してください。`;

export function openConnection(userData: string): Connection {
  if (!userData) throw new Error(NO_FOLDER);
  const file = join(userData, 'data.db');
  // SQLite also opens a file that it may not write, and each change would be lost from then on.
  closeSync(openSync(file, 'a'));
  const connection = new BetterSqlite3(file);
  connection.pragma('foreign_keys = ON');
  connection.pragma('journal_mode = WAL');
  return connection;
}

/**
 * Whether the disk is to blame, not what was to be written. SQLite answers a full or failing disk by undoing the whole
 * transaction, or only the statement. Either way nothing may go on as if just this one write had been refused.
 */
export function isDiskFault(connection: Connection, error: unknown): boolean {
  const { code } = error as { code?: unknown };
  return !connection.inTransaction || /^SQLITE_(FULL|IOERR|NOMEM)/.test(String(code));
}

type AnyStatement = Pick<BetterSqlite3.Statement, 'all' | 'get' | 'run'>;

const INERT: AnyStatement = {
  all: () => [],
  get: () => undefined,
  run: () => ({ changes: 0, lastInsertRowid: 0 }),
};

const warned = new Set<string>();

/** For a statement over a retired table: where the table is missing, it finds nothing and changes nothing. */
export function safePrepare(connection: Connection, sql: string): AnyStatement {
  try {
    return connection.prepare(sql);
  } catch (error) {
    const message = errorText(error);
    if (!warned.has(message)) console.warn('[DB] 準備文を縮退（旧テーブル未差し替え・次工程で対応）:', message);
    warned.add(message);
    return INERT;
  }
}
