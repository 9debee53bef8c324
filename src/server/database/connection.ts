import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { errorText } from '../lib/guard.ts';

/** The one connection to the file. Only this folder uses it; everybody else asks the face in `index.ts`. */
export type Connection = BetterSqlite3.Database;

const NO_FOLDER = `USER_DATA が未設定です。data.db の場所が決まらないため起動を中止しました。
通常はアプリ本体から起動してください。データの場所は自動で渡されます。
サーバーだけを起動する場合は、環境変数 USER_DATA にユーザーデータのフォルダを指定してください。`;

export function openConnection(userData: string): Connection {
  if (!userData) throw new Error(NO_FOLDER);
  const connection = new BetterSqlite3(join(userData, 'data.db'));
  connection.pragma('foreign_keys = ON');
  connection.pragma('journal_mode = WAL');
  return connection;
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
