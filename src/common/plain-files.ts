import { constants } from 'node:fs';
import { chmod, copyFile, mkdir, open, readdir, stat, statfs, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { crc32 } from 'node:zlib';
import type { Entry, ZipFile } from 'yauzl';
import { windowsPath } from './windows-names.ts';

/** A file on its way into a server folder. */
interface SourceFile {
  /** Below the folder that it comes from. */
  path: string;
  /** Makes the new file; null for a folder. */
  write: ((place: string) => Promise<void>) | null;
}

interface ZippedFile {
  /** As the archive has it. */
  name: string;
  path: string;
  entry: Entry;
}

/** A game holds its world by this file, and on Windows nobody else can read it then. It makes its own. */
const LOCK = 'session.lock';

/** Node works on four files at a time. One of them stays free for the live: a gift's way to the game needs it too. */
const WRITTEN_AT_ONCE = 3;

/** The content of a folder. Links are followed, or two worlds would share files. */
export function copyFolder(source: string, target: string, signal: AbortSignal): Promise<void> {
  return writeFiles(filesInFolder(source), target, signal);
}

/**
 * Fails on a damaged archive, on one with paths that lead out of the folder, and on one that the disk can't take. Gives
 * the files for which Windows has no name of their own.
 */
export async function unzip(archive: string, target: string, signal: AbortSignal): Promise<string[]> {
  const isWindows = process.platform === 'win32';
  const { openPromise, validateFileName } = await import('yauzl');
  const zip = await openPromise(archive, { autoClose: false, decodeStrings: false });
  try {
    /** An archive may hold a file twice: then the later one counts. Windows doesn't tell capitals from small letters. */
    const files = new Map<string, ZippedFile>();
    const leftOut: string[] = [];
    for await (const entry of zip.eachEntry()) {
      const name = pathOf(entry);
      const refusal = validateFileName(name);
      if (refusal) throw new Error(refusal);
      const path = isWindows ? windowsPath(name) : name;
      const key = isWindows ? path.toLowerCase() : path;
      const former = files.get(key)?.name;
      if (former !== undefined && former !== name && !former.endsWith('/')) leftOut.push(former);
      files.set(key, { name, path, entry });
    }
    await mkdir(target, { recursive: true });
    await checkSpace(files.values(), target);
    await writeFiles(filesInZip(zip, files.values(), signal), target, signal);
    return leftOut;
  } finally {
    zip.close();
  }
}

/**
 * Writes new plain files, and all of them are on the disk at the end: without power a moment later, an unwritten world
 * would be a folder of empty files. When it fails, nothing is being written any more.
 */
async function writeFiles(files: AsyncIterable<SourceFile>, target: string, signal: AbortSignal) {
  async function work() {
    for await (const { path, write } of files) {
      signal.throwIfAborted();
      const place = join(target, path);
      await mkdir(write ? dirname(place) : place, { recursive: true });
      if (!write) continue;
      await write(place);
      const file = await open(place, 'r+');
      await file.sync().finally(() => file.close());
    }
  }
  await mkdir(target, { recursive: true });
  const ends = await Promise.allSettled(Array.from({ length: WRITTEN_AT_ONCE }, work));
  const failed = ends.find((end) => end.status === 'rejected');
  if (failed) throw failed.reason;
}

async function* filesInFolder(folder: string, below = ''): AsyncGenerator<SourceFile> {
  for (const name of await readdir(join(folder, below))) {
    if (name === LOCK) continue;
    const path = join(below, name);
    const source = join(folder, path);
    const found = await stat(source);
    if (found.isDirectory()) {
      yield { path, write: null };
      yield* filesInFolder(folder, path);
    } else if (found.isFile()) {
      yield {
        path,
        async write(place) {
          await copyFile(source, place, constants.COPYFILE_EXCL);
          await chmod(place, 0o644); // The game has to write into a world that came from a read-only place.
        },
      };
    }
  }
}

async function checkSpace(files: Iterable<ZippedFile>, folder: string) {
  let needed = 0;
  for (const { entry } of files) needed += entry.uncompressedSize;
  const { bavail, bsize } = await statfs(folder);
  const missing = needed - bavail * bsize;
  if (missing <= 0) return;
  const gigabytes = Math.ceil(missing / 1e8) / 10;
  throw new Error(`ディスクの空きが足りません。あと${gigabytes}GB空けてから、もう一度お試しください`);
}

async function* filesInZip(zip: ZipFile, files: Iterable<ZippedFile>, signal: AbortSignal): AsyncGenerator<SourceFile> {
  for (const { path, entry } of files) {
    const write = (place: string) => writeFile(place, readEntry(zip, entry, path, signal), { flag: 'wx' });
    yield { path, write: path.endsWith('/') ? null : write };
  }
}

async function* readEntry(zip: ZipFile, entry: Entry, path: string, signal: AbortSignal): AsyncGenerator<Buffer> {
  let sum = 0;
  for await (const piece of await zip.openReadStreamPromise(entry)) {
    signal.throwIfAborted(); // One file may be larger than all others together.
    sum = crc32(piece, sum);
    yield piece;
  }
  if (sum !== entry.crc32) throw new Error(`damaged file in the archive: ${path}`);
}

/**
 * Windows packs Japanese names in an encoding of its own and doesn't say so. Read as anything else, half of them turn
 * into other folders, for it has backslashes inside of characters.
 */
function pathOf({ fileNameRaw }: Entry): string {
  let path: string;
  try {
    path = new TextDecoder('utf-8', { fatal: true }).decode(fileNameRaw);
  } catch {
    path = new TextDecoder('shift_jis').decode(fileNameRaw);
  }
  return path.replaceAll('\\', '/');
}
