import { stat } from 'node:fs/promises';
import { endOfFile } from '../../lib/end-of-file.ts';

/** So much of a log's end is read. Games write a lot. */
const LAST_BYTES = 300_000;
const LONGEST_LINE = 300;

/** The last lines of a game's log. Empty when there is none. */
export async function endOfLog(path: string, bytes = LAST_BYTES): Promise<string> {
  return (await endOfFile(path, bytes))?.text ?? '';
}

/**
 * What a game has last complained of in a mod, known by its folder. Null when nothing was written since the mod came. The
 * engines write an error on one line and its place on the next.
 */
export async function lastErrorAbout(folder: string, log: string, installedAt: number) {
  const { mtimeMs = 0 } = (await stat(log).catch(() => null)) ?? {};
  if (mtimeMs < installedAt) return null;
  const lines = (await endOfLog(log)).split(/\r?\n/);
  const isAbout = (line: string, next = '') => /error/i.test(line) && (line + next).includes(folder);
  const index = lines.findLastIndex((line, at) => isAbout(line, lines[at + 1]));
  return index < 0 ? null : { text: (lines[index] ?? '').trim().slice(0, LONGEST_LINE), line: index + 1 };
}
