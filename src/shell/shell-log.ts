import { appendFileSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { logLine, SESSION_FILE, sessionFileName } from '../common/log-line.ts';

/**
 * Appends a line to the newest session log from the shell's side, for the times when no server can take it. The
 * program may end right after it, so the line is on disk when this returns. Whatever it says, it carries ERROR; no
 * secret is masked. A failure is swallowed: logging never holds up a quit.
 */
export function writeLogDirect(userDataDir: string, category: string, message: string): void {
  try {
    const folder = join(userDataDir, 'logs');
    mkdirSync(folder, { recursive: true });
    const now = new Date();
    const sessions = readdirSync(folder).filter((name) => SESSION_FILE.test(name));
    const newest = sessions.sort().at(-1) ?? sessionFileName(now);
    appendFileSync(join(folder, newest), logLine(now, '[ERROR] ', category, message));
  } catch {}
}
