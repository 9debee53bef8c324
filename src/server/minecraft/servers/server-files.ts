/**
 * What replaces files of a server. The power may go out at any moment, and a world is months of work. So new files are
 * made in a folder of their own and moved in when they are complete, and while the old world is on its way out, it can
 * be told at any moment what has to be done next.
 */
import { randomUUID } from 'node:crypto';
import {
  createReadStream,
  createWriteStream,
  existsSync,
  mkdirSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import { basename, join, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { errorText } from '../../../common/error-text.ts';
import { copyFolder, unzip } from '../../../common/plain-files.ts';
import { discard, insist, rename } from '../../../common/write-file.ts';
import { guard } from '../../lib/guard.ts';
import type { Services } from '../../services.ts';
import type { TellLine } from '../folder/index.ts';
import { worldPath } from '../folder/server-properties.ts';
import { setServerDir } from '../set-folder.ts';

const UNZIP_LIMIT_MS = 120_000;

const WORLD = 'world';
/** Up to Minecraft 1.21 the Nether and the End lie beside the world that they belong to. */
const DIMENSIONS = ['world_nether', 'world_the_end'];
/** The archive of the world that the set began with. */
const FIRST_WORLD = 'reset-world.zip';
/*
 * The streamer keeps copies of worlds and plugins in the same folder, under names like "world-before". So what is cleared
 * away has names that nobody gives.
 */
/** Holds the old world until the new one is in its place. */
const OLD_WORLD = 'qvr-old-world';
/** The same in earlier versions. */
const FORMER_OLD_WORLD = 'world-before';
/** In there wait the new world's own folders beside it. They follow once it is in. */
const NEW_DIMENSIONS = 'new';
/** Complete, and being moved into the plugin folder. */
const NEW_PLUGINS = 'qvr-new-plugins';
/** Nothing in a folder of this name is of any use, nor are these files: each was to become another when it is complete. */
const SCRAP = /^scrap-[\da-f-]{36}$|^(?:server\.jar|new-plugin)\.tmp/;

/** Folders of a world by the names that they usually have in the server folder: `world`, and perhaps those beside it. */
type WorldFolders = ReadonlyMap<string, string>;

/**
 * Puts a folder or a zip archive in the world's place. `read` stands around the copying of a folder. `mayReplace` is asked
 * when the new world is complete.
 */
export async function importWorld(
  serverDir: string,
  source: string,
  log: TellLine,
  signal: AbortSignal,
  read = (copy: () => Promise<void>) => copy(),
  mayReplace = () => true,
) {
  const isFolder = statSync(checkedSource(source)).isDirectory();
  mkdirSync(serverDir, { recursive: true });
  if (isFolder ? contains(source, serverDir) : !isZip(source)) {
    throw new Error('フォルダまたは.zipファイルのパスを指定してください');
  }
  await withScrap(serverDir, async (scrap) => {
    if (isFolder) {
      const found = findWorld(source);
      await read(async () => {
        for (const [name, folder] of found) await copyFolder(folder, join(scrap, name), signal);
      });
    } else {
      await unzipInTime(source, scrap, log, signal);
    }
    const world = findWorld(scrap);
    if (!mayReplace()) return;
    await exchangeWorld(serverDir, world);
    log(`✅ ${isFolder ? '' : 'ZIPから'}ワールドをインポートしました: ${source}`);
  });
}

/** Puts the world of a zip archive in where none is yet, and keeps the archive for the set's resets. */
export async function importFirstWorld(
  serverDir: string,
  archive: string,
  log: TellLine,
  signal: AbortSignal,
  isFree: () => boolean,
) {
  await withScrap(serverDir, async (copy) => {
    const copying = pipeline(createReadStream(archive), createWriteStream(copy, { flush: true }));
    await copying.catch(() => {});
    await importWorld(serverDir, archive, log, signal, undefined, isFree);
    // An archive that turned out to be damaged would fail every reset, so it counts only now.
    await copying
      .then(() => insist(() => renameSync(copy, join(serverDir, FIRST_WORLD))))
      .catch((error) => console.error('reset-world.zip の保存に失敗しました:', errorText(error)));
  });
}

/** Gives a set its first world again. Without one, the server makes a new world at its next start. */
export async function resetWorld(serverDir: string, log: TellLine, signal: AbortSignal): Promise<void> {
  const archive = join(serverDir, FIRST_WORLD);
  const isThere = statSync(archive, { throwIfNoEntry: false }) !== undefined;
  log(
    isThere
      ? '初期ワールドを復元します（reset-world.zip）'
      : '初期ワールドは未保存のため、空のワールドを新規生成します',
  );
  await withScrap(serverDir, async (scrap) => {
    if (isThere) await unzipInTime(archive, scrap, log, signal);
    else mkdirSync(scrap);
    const isOldGone = await exchangeWorld(serverDir, findFirstWorld(scrap));
    if (isOldGone) log(`🗑️ ${basename(worldPath(serverDir))} を削除しました`);
  });
  if (isThere) log(`✅ ZIPからワールドをインポートしました: ${archive}`);
}

/** Adds a zip archive's files to the plugins. */
export async function importPlugins(serverDir: string, source: string, log: TellLine, signal: AbortSignal) {
  if (!isZip(checkedSource(source))) throw new Error('.zipファイルのパスを指定してください');
  await withScrap(serverDir, async (plugins) => {
    await unzipInTime(source, plugins, log, signal);
    await insist(() => renameSync(plugins, join(serverDir, NEW_PLUGINS)));
  });
  addNewPlugins(serverDir);
  log(`✅ ZIPからプラグインをインポートしました: ${source}`);
}

/** A world that the last run of the program left halfway goes back before anybody misses it. */
export function tidyServerFolders({ config, log }: Pick<Services, 'config' | 'log'>): void {
  const folder = join(config.USER_DATA, 'servers');
  if (!existsSync(folder)) return;
  for (const name of readdirSync(folder)) {
    if (!/^[1-9]\d*$/.test(name)) continue;
    guard(log, 'mc', () => tidyServerFolder(setServerDir(config.USER_DATA, Number(name))));
  }
}

/** Ends what an earlier run of the program was at when it died. */
export function tidyServerFolder(serverDir: string): void {
  const scraps = readdirSync(serverDir).filter((name) => SCRAP.test(name));
  settleWorld(serverDir);
  // Without scraps it is the streamer who has taken his world out.
  if (scraps.length > 0 && !existsSync(worldPath(serverDir))) bringBack(serverDir, FORMER_OLD_WORLD);
  addNewPlugins(serverDir);
  for (const name of scraps) void discard(join(serverDir, name));
}

/** Fails while an old world can't be put back: the game would make a new one. */
export async function ensureWorld(serverDir: string): Promise<void> {
  try {
    await insist(() => settleWorld(serverDir));
  } catch (error) {
    // One that has been replaced is only in the way of the next exchange.
    if (!isExchanged(serverDir) || existsSync(join(serverDir, OLD_WORLD, NEW_DIMENSIONS))) throw error;
  }
}

/** The one world in a folder, or one folder further down, as archives often have it. */
function findWorld(folder: string): WorldFolders {
  if (isWorld(folder)) return new Map([[WORLD, folder]]);
  const worlds = readdirSync(folder).filter((name) => isWorld(join(folder, name)));
  if (worlds.includes(WORLD)) {
    const beside = DIMENSIONS.filter((name) => existsSync(join(folder, name)));
    return new Map([WORLD, ...beside].map((name) => [name, join(folder, name)]));
  }
  const [world, another] = worlds;
  if (!world) throw new Error('ワールドが見つかりません。level.dat が入っているフォルダか、その.zipを選んでください');
  if (another) throw new Error('ワールドがいくつも入っています。使うワールドを1つだけ選んでください');
  return new Map([[WORLD, join(folder, world)]]);
}

/** Whatever a set began with, it gets again. */
function findFirstWorld(folder: string): WorldFolders {
  try {
    return findWorld(folder);
  } catch {
    return new Map([[WORLD, folder]]);
  }
}

function isWorld(folder: string): boolean {
  return ['level.dat', 'region'].some((name) => existsSync(join(folder, name)));
}

/** Gives whether there was an old one. When it fails, the old one is in its place. */
async function exchangeWorld(serverDir: string, newWorld: WorldFolders): Promise<boolean> {
  const oldWorld = join(serverDir, OLD_WORLD);
  await ensureWorld(serverDir);
  mkdirSync(oldWorld);
  let wasThere = false;
  try {
    await insist(() => {
      wasThere = moveIfThere(worldPath(serverDir), join(oldWorld, WORLD));
    });
    // Where none was, an empty one tells that the rest is old.
    if (!wasThere) mkdirSync(join(oldWorld, WORLD));
    for (const name of DIMENSIONS) await insist(() => moveIfThere(worldPath(serverDir, name), join(oldWorld, name)));
    for (const [name, folder] of newWorld) {
      if (name === WORLD) continue;
      mkdirSync(join(oldWorld, NEW_DIMENSIONS), { recursive: true });
      await insist(() => renameSync(folder, join(oldWorld, NEW_DIMENSIONS, name)));
    }
    await insist(() => renameSync(newWorld.get(WORLD) ?? '', worldPath(serverDir)));
  } catch (error) {
    // A world that can't go back now does so before the next start, or there is none.
    await ensureWorld(serverDir).catch(() => {});
    throw error;
  }
  // From here on it is the new one. What can't be moved now moves before the next start.
  await ensureWorld(serverDir).catch(() => {});
  return wasThere;
}

/** Ends an exchange of the world, wherever it was broken off. */
function settleWorld(serverDir: string) {
  const oldWorld = join(serverDir, OLD_WORLD);
  if (!existsSync(oldWorld)) return;
  if (isExchanged(serverDir)) {
    const added = join(oldWorld, NEW_DIMENSIONS);
    for (const name of DIMENSIONS) moveIfThere(join(added, name), worldPath(serverDir, name));
    rmSync(added, { recursive: true, force: true });
  } else {
    bringBack(serverDir, OLD_WORLD);
  }
  // Deleting takes a while, and half of a world must never come back.
  const scrap = scrapIn(serverDir);
  renameSync(oldWorld, scrap);
  // Nobody waits for it. What stays goes at the next start of the program.
  void discard(scrap);
}

function bringBack(serverDir: string, from: string) {
  for (const name of [WORLD, ...DIMENSIONS]) moveIfThere(join(serverDir, from, name), worldPath(serverDir, name));
}

/** The old world is out and the new one in. */
function isExchanged(serverDir: string): boolean {
  return existsSync(join(serverDir, OLD_WORLD, WORLD)) && existsSync(worldPath(serverDir));
}

function addNewPlugins(serverDir: string) {
  const added = join(serverDir, NEW_PLUGINS);
  if (!existsSync(added)) return;
  try {
    mkdirSync(join(serverDir, 'plugins'), { recursive: true });
    for (const path of readdirSync(added, { recursive: true, encoding: 'utf8' })) {
      const [from, to] = [join(added, path), join(serverDir, 'plugins', path)];
      if (statSync(from).isDirectory()) mkdirSync(to, { recursive: true });
      else rename(from, to);
    }
  } finally {
    // Whoever was told of a failure doesn't expect the rest later.
    try {
      rmSync(added, { recursive: true, force: true });
    } catch {
      // The streamer is told why the exchange failed, not this.
    }
  }
}

/** A folder for the time of the work; `use` may move it away. */
async function withScrap(serverDir: string, use: (folder: string) => Promise<void>) {
  const scrap = scrapIn(serverDir);
  mkdirSync(serverDir, { recursive: true });
  try {
    await use(scrap);
  } finally {
    await discard(scrap);
  }
}

function scrapIn(serverDir: string): string {
  return join(serverDir, `scrap-${randomUUID()}`);
}

async function unzipInTime(archive: string, target: string, log: TellLine, signal: AbortSignal) {
  const limit = AbortSignal.timeout(UNZIP_LIMIT_MS);
  try {
    const leftOut = await unzip(archive, target, AbortSignal.any([signal, limit]));
    for (const name of leftOut) log(`⚠️ 同じ名前になるファイルがもう1つあるため、入れませんでした: ${name}`);
  } catch (error) {
    throw limit.aborted
      ? new Error('.zipを2分以内に展開できませんでした。ほかのソフトを閉じて、もう一度お試しください')
      : error;
  }
}

function moveIfThere(from: string, to: string): boolean {
  try {
    renameSync(from, to);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return false;
    throw error;
  }
}

function checkedSource(source: string): string {
  if (!existsSync(source)) throw new Error(`パスが見つかりません: ${source}`);
  return source;
}

function isZip(path: string): boolean {
  return path.toLowerCase().endsWith('.zip');
}

/** Whether the one folder is the other or lies in it, whatever way they are written. */
export function contains(outer: string, inner: string): boolean {
  const [whole, part] = [realpathSync.native(outer), realpathSync.native(inner) + sep];
  return part.startsWith(whole.endsWith(sep) ? whole : whole + sep);
}
