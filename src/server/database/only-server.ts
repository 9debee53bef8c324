import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';

/** A server that ends saves the world of every game server first, which takes it some 20 s at most. */
const LONGEST_END_MS = 25_000;

/**
 * Makes this process the only server of the user-data folder. The one before it may still be ending, when a shell dies
 * and is started again at once. Both together would run the same worlds, and count the same gifts. So this waits for the
 * other, and throws when it stays. The system takes the lock back when the process ends, however it ends.
 */
export function becomeOnlyServer(userData: string): void {
  const lock = new BetterSqlite3(join(userData, 'server.lock'), { timeout: 0 });
  try {
    lock.exec('BEGIN EXCLUSIVE');
  } catch {
    console.warn('このデータを使っている別のサーバーの終了を待っています。');
    lock.pragma(`busy_timeout = ${LONGEST_END_MS}`);
    lock.exec('BEGIN EXCLUSIVE');
  }
  // Without a use until then, the garbage collector would close it.
  process.once('exit', () => lock.close());
}
