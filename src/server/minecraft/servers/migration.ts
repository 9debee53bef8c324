/**
 * A game brings a world that an older version has left into its new form, at its first start. It hears a stop only
 * afterwards, and ending it meanwhile could cost the world.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { endOfFile } from '../../lib/end-of-file.ts';

export const MIGRATION_TIMEOUT_MS = 180_000;
export const WORLD_MIGRATION_PHASE = 'ワールドを新しい形に直しています…（初回だけ・数分かかることがあります）';
export const WORLD_MIGRATION = /\[(?:WorldFolder|VanillaWorld)Migration\]/;
/** In the line that says that the game is ready. */
export const READY = 'Done (';

/** So much of the log's end is read. What a starting game writes after its migration fits in. */
const LAST_BYTES = 300_000;

/** Whether a game that this program doesn't hear is at it, as far as its own log tells. */
export async function isMigrating(serverDir: string): Promise<boolean> {
  const path = join(serverDir, 'logs', 'latest.log');
  const log = await endOfFile(path, LAST_BYTES);
  // A game begins its log before it opens the world. One that can't be read may tell of anything.
  return log ? WORLD_MIGRATION.test(log.text.split(READY).at(-1) ?? '') : existsSync(path);
}
