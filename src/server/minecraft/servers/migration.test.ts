import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { cleanUp, testFolder } from '../../../../test/server.ts';
import { isMigrating } from './migration.ts';

afterEach(cleanUp);

test('a game’s log tells whether its world may be ended, and no start waits for minutes on one that hangs', async () => {
  const folder = testFolder();
  expect(await isMigrating(folder)).toBe(false);

  const log = join(folder, 'logs', 'latest.log');
  mkdirSync(join(folder, 'logs'));
  const lines = ['Starting minecraft server', '[WorldFolderMigration] Moving region files', 'Done (31.4s)! For help'];
  for (const [count, expected] of [false, true, false].entries()) {
    writeFileSync(log, lines.slice(0, count + 1).join('\n'));
    expect(await isMigrating(folder)).toBe(expected);
  }
});

// Windows reads a folder as an empty file.
test.skipIf(process.platform === 'win32')('a log that can’t be read costs no world', async () => {
  const folder = testFolder();
  mkdirSync(join(folder, 'logs', 'latest.log'), { recursive: true });
  expect(await isMigrating(folder)).toBe(true);
});
