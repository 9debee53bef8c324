import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { onTestFinished, vi } from 'vitest';
import type { Config } from '../src/server/config.ts';
import { openDatabase } from '../src/server/database/index.ts';

/** A database for one test. `file` is a second connection to it, for what the database itself neither shows nor writes. */
export function temporaryDatabase(settings: Partial<Config> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'database-'));
  const quiet = [vi.spyOn(console, 'log').mockReturnValue(), vi.spyOn(console, 'warn').mockReturnValue()];
  const config = { USER_DATA: folder, MEMBER_SITE_URL: 'https://site.example', ...settings };
  const db = openDatabase({ config: config as Config });
  const file = new BetterSqlite3(join(folder, 'data.db'));
  onTestFinished(() => {
    file.close();
    for (const spy of quiet) spy.mockRestore();
    rmSync(folder, { recursive: true });
  });
  return { db, file, folder };
}
