import { open, stat } from 'node:fs/promises';

/** So much of a log's end is read. Games write a lot. */
const LAST_BYTES = 300_000;
const LONGEST_LINE = 300;

/** The last lines of a text file, without more of it than that. Empty when there is none. */
export async function endOfFile(path: string, bytes = LAST_BYTES): Promise<string> {
  const file = await open(path).catch(() => null);
  if (!file) return '';
  try {
    const { size } = await file.stat();
    const buffer = Buffer.alloc(Math.min(size, bytes));
    await file.read(buffer, 0, buffer.length, size - buffer.length);
    return buffer.toString();
  } finally {
    await file.close();
  }
}

/**
 * What a game has last complained of in a mod, known by its folder. Null when nothing was written since the mod came. The
 * engines write an error on one line and its place on the next.
 */
export async function lastErrorAbout(folder: string, log: string, installedAt: number) {
  const { mtimeMs = 0 } = (await stat(log).catch(() => null)) ?? {};
  if (mtimeMs < installedAt) return null;
  const lines = (await endOfFile(log)).split(/\r?\n/);
  const isAbout = (line: string, next = '') => /error/i.test(line) && (line + next).includes(folder);
  const index = lines.findLastIndex((line, at) => isAbout(line, lines[at + 1]));
  return index < 0 ? null : { text: (lines[index] ?? '').trim().slice(0, LONGEST_LINE), line: index + 1 };
}
