/*
 * Runs imports, resets and tidying on real folders and zip archives, with parts of the file system
 * replaced so that a test can cut the power after a chosen number of changes, refuse a move or
 * shrink the disk. The replacements read `changesLeft`, `held` and `freeBytes`, which tests set
 * around a call. Worlds are told apart by the id that `makeWorld` gives and `readWorld` finds
 * again, and `lines` gathers what the streamer would be told. Deleting may go on after a call has
 * ended, so the final content of the server folder is polled for.
 */
import * as fs from 'node:fs';
import { join, normalize } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makeOldDimensions, makeWorld, readWorld } from '../../../../practice/minecraft/world.ts';
import { makeZip, type ZipFiles } from '../../../../practice/minecraft/zip.ts';
import { cleanUp, testFolder } from '../../../../test/server.ts';
import { unzip } from '../../../common/plain-files.ts';
import { importFirstWorld, importPlugins, importWorld, resetWorld, tidyServerFolder } from './server-files.ts';

/** The power goes out when so many more changes have reached the disk. */
let changesLeft = Number.POSITIVE_INFINITY;
/**
 * What `statfs` reports as free. The block size there is 1, so this number is in bytes.
 */
let freeBytes = Number.POSITIVE_INFINITY;
/** Windows doesn't let a folder of this name be moved. */
let held = '';

/**
 * With `changesLeft` at 2, two changes pass and the third throws. The count stays below zero after
 * that, so every later change fails too, clean-up included, until a test sets it anew.
 */
function spend() {
  if (--changesLeft < 0) throw new Error('no power');
}

// Only these three calls count as changes. The test's own `fs` is replaced as well, so whatever a
// test prepares has to happen while `changesLeft` is infinite.
vi.mock('node:fs', async (original) => {
  const real = await original<typeof fs>();
  return {
    ...real,
    mkdirSync(...args: Parameters<typeof real.mkdirSync>) {
      spend();
      return real.mkdirSync(...args);
    },
    renameSync(from: string, to: string) {
      spend();
      // Looks at the path that is moved, not at its target, so a folder can still be renamed to a
      // name that contains `held`. An empty `held` refuses nothing.
      if (held && from.includes(held)) throw Object.assign(new Error('held'), { code: 'EPERM' });
      real.renameSync(from, to);
    },
    rmSync(...args: Parameters<typeof real.rmSync>) {
      spend();
      real.rmSync(...args);
    },
  };
});
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof fs.promises>();
  /** One by one, for the power goes out in the middle too. */
  async function rm(path: string, options: fs.RmOptions) {
    const isFolder = fs.statSync(path, { throwIfNoEntry: false })?.isDirectory();
    // The children go first, each at the cost of one change, so a cut can leave a folder that is
    // half deleted. A plain recursive `rm` would count as a single change and hide that state.
    for (const name of isFolder ? fs.readdirSync(path) : []) await rm(join(path, name), options);
    spend();
    await real.rm(path, options);
  }
  return {
    ...real,
    rm,
    statfs: async () => ({ bavail: freeBytes, bsize: 1 }),
    async writeFile(...args: Parameters<typeof real.writeFile>) {
      spend();
      await real.writeFile(...args);
    },
  };
});

/**
 * Nobody keeps the controller, so this signal never aborts.
 */
const { signal } = new AbortController();
let serverDir: string;
let world: string;
let lines: string[];
const log = (line: string) => lines.push(line);

// Only the paths are set here. The server folder itself doesn't exist until a test or the tested
// code makes it.
beforeEach(() => {
  serverDir = join(testFolder(), 'servers', '1');
  world = join(serverDir, 'world');
  lines = [];
});
// `changesLeft` isn't among these, because `cutPowerEverywhere` sets it back itself before
// anything is checked.
afterEach(async () => {
  vi.restoreAllMocks();
  held = '';
  freeBytes = Number.POSITIVE_INFINITY;
  await cleanUp();
});

/** Another world, as a folder and as an archive. `place`: where it lies in there. */
function otherWorld(archive = 'world.zip', place = '') {
  const home = testFolder();
  const folder = join(home, 'other');
  const made = makeWorld(join(folder, place));
  const { id } = made;
  // `findWorld` takes the Nether and the End along only when the world's folder is called `world`,
  // so only then are they made.
  if (place === 'world') makeOldDimensions(join(folder, place), made);
  const paths = fs.readdirSync(folder, { recursive: true, encoding: 'utf8' });
  // Only files go into the archive, under their paths relative to `folder`, so `place` becomes the
  // leading folder of their names.
  const files = paths.filter((path) => fs.statSync(join(folder, path)).isFile());
  const content = Object.fromEntries(files.map((path) => [path, fs.readFileSync(join(folder, path))]));
  fs.writeFileSync(join(home, archive), makeZip(content));
  return { id, folder, archive: join(home, archive) };
}

function archive(files: ZipFiles): string {
  const path = join(testFolder(), 'files.zip');
  fs.writeFileSync(path, makeZip(files));
  return path;
}

/** Lets the power go out after every single change, until the work gets through. */
async function cutPowerEverywhere(prepare: () => void, work: () => Promise<void>, check: (isThrough: boolean) => void) {
  // Work that needs three changes runs four times: with 0, 1 and 2 allowed it is cut off, and with
  // 3 the count ends at exactly 0, which is through.
  for (let changes = 0, isThrough = false; !isThrough; changes++) {
    fs.rmSync(serverDir, { recursive: true, force: true });
    prepare();
    changesLeft = changes;
    // That the work resolves isn't enough, for it swallows some failures. It is through only if no
    // change was refused on the way.
    isThrough = await work().then(
      () => changesLeft >= 0,
      () => false,
    );
    // The power is back before the tidying, which plays the next start of the program. What
    // `check` sees is therefore the state after recovery, not the one right after the cut.
    changesLeft = Number.POSITIVE_INFINITY;
    tidyServerFolder(serverDir);
    check(isThrough);
  }
}

/** What lies in the server folder once all deleting has ended. */
function contentOfFolder() {
  // `settleWorld` and `tidyServerFolder` don't wait for their deleting, so a single look could
  // still find scraps. Sorted, because the order of a listing isn't promised.
  return expect.poll(() => fs.readdirSync(serverDir).sort());
}

test('wherever the power goes out, the old world or the new one is there, and whole', async () => {
  const next = otherWorld();
  const withNether = otherWorld('server.zip', 'world');
  const seen = new Set<string | undefined>();
  // Each row has the work, the id that is there afterwards, and whether the server folder starts
  // with only the folders beside a world. A reset without an archive leaves an empty world, hence
  // `undefined`.
  for (const [work, expected, isOnlyNether] of [
    [() => importWorld(serverDir, next.folder, log, signal), next.id],
    [() => importWorld(serverDir, next.archive, log, signal), next.id],
    [() => resetWorld(serverDir, log, signal), undefined],
    [() => importWorld(serverDir, next.folder, log, signal), next.id, true],
    [() => importWorld(serverDir, withNether.archive, log, signal), withNether.id],
  ] as const) {
    let old: string | undefined;
    await cutPowerEverywhere(
      () => {
        const made = makeWorld(world);
        makeOldDimensions(world, made);
        old = isOnlyNether ? undefined : made.id;
        // `world_nether` stays without its world. `exchangeWorld` marks this case with an empty
        // folder, so that a cut doesn't mix the old Nether with the new world.
        if (isOnlyNether) fs.rmSync(world, { recursive: true });
      },
      work,
      (isThrough) => {
        const found = readWorld(world)?.id;
        // A run that was cut off may still end with the new world, if the cut came after that
        // world had moved in.
        expect(isThrough ? [expected] : [old, expected]).toContain(found);
        // The Nether has to belong to the world that was found. In the fourth row `old` is
        // `undefined`, so as long as no world is there, the old Nether must be there still.
        expect(fs.existsSync(join(serverDir, 'world_nether'))).toBe(found === old || found === withNether.id);
        seen.add(found && found === old ? 'old' : found);
      },
    );
    // The last run of each row got through, so only the new world and its own folders may remain.
    const beside = expected === withNether.id ? ['world_nether', 'world_the_end'] : [];
    await contentOfFolder().toEqual(['world', ...beside]);
  }
  // Shows that the cuts fell on both sides of the exchange. Without this, the checks above would
  // also pass if one outcome never came up.
  expect(seen).toEqual(new Set(['old', next.id, withNether.id, undefined]));
});

test('wherever the power goes out, all new plugins are there or none', async () => {
  // `Game.jar` and `Game/config.yml` replace old files, and the empty folder has an entry of its
  // own.
  const source = archive({ 'Game.jar': 'new', 'Game/config.yml': 'new', 'Game/empty/': '' });
  const read = (path: string) => fs.readFileSync(join(serverDir, 'plugins', path), 'utf8');
  await cutPowerEverywhere(
    () => {
      for (const path of ['Game', 'Mine']) fs.mkdirSync(join(serverDir, 'plugins', path), { recursive: true });
      for (const path of ['Game.jar', 'Game/config.yml', 'Mine/config.yml']) {
        fs.writeFileSync(join(serverDir, 'plugins', path), 'old');
      }
    },
    () => importPlugins(serverDir, source, log, signal),
    (isThrough) => {
      // Equal contents mean both old or both new. Once the unpacked folder is called
      // `qvr-new-plugins`, tidying finishes the move; before that, the old files are untouched.
      expect(read('Game.jar')).toBe(read('Game/config.yml'));
      expect(read('Mine/config.yml')).toBe('old');
      if (isThrough) expect(read('Game.jar')).toBe('new');
    },
  );
  await contentOfFolder().toEqual(['plugins']);
});

// Neither the server folder nor `plugins` exists yet, so the import has to make both.
test('a new set gets its first plugins', async () => {
  await importPlugins(serverDir, archive({ 'Game.jar': 'new' }), log, signal);
  expect(fs.readdirSync(join(serverDir, 'plugins'))).toEqual(['Game.jar']);
});

test('a world is found in whatever folder it was packed with', async () => {
  for (const place of ['', 'My Castle', 'world']) {
    const { id, folder, archive } = otherWorld('world.zip', place);
    for (const source of [folder, archive]) {
      // Starts each import from nothing, so that a Nether from the round before can't pass for a
      // new one.
      fs.rmSync(serverDir, { recursive: true, force: true });
      await importWorld(serverDir, source, log, signal);
      expect(readWorld(world)?.id).toBe(id);
      expect(fs.existsSync(join(serverDir, 'world_nether'))).toBe(place === 'world');
    }
  }
});

test('a set gets its first world again', async () => {
  makeWorld(world);
  const first = otherWorld('reset-world.zip', 'First');
  // This is where `resetWorld` looks for the first world. `makeWorld` has to run before, as it
  // makes the folder that the copy goes into.
  fs.copyFileSync(first.archive, join(serverDir, 'reset-world.zip'));
  await resetWorld(serverDir, log, signal);
  expect(readWorld(world)?.id).toBe(first.id);
  expect(lines).toEqual([
    '初期ワールドを復元します（reset-world.zip）',
    '🗑️ world を削除しました',
    `✅ ZIPからワールドをインポートしました: ${join(serverDir, 'reset-world.zip')}`,
  ]);
});

test('a reset takes the world that is played, and leaves the one that the streamer has kept', async () => {
  const kept = makeWorld(world);
  makeWorld(join(serverDir, '城'));
  fs.mkdirSync(join(serverDir, '城_nether'));
  fs.writeFileSync(join(serverDir, 'server.properties'), 'level-seed=\r\nlevel-name=\\u57CE\r\n');
  await resetWorld(serverDir, log, signal);
  // Without a `reset-world.zip` an empty folder takes the world's place, under the name from the
  // properties.
  expect(fs.readdirSync(join(serverDir, '城'))).toEqual([]);
  expect(fs.existsSync(join(serverDir, '城_nether'))).toBe(false);
  expect(readWorld(world)?.id).toBe(kept.id);
  expect(lines).toContain('🗑️ 城 を削除しました');
});

test('no character of a path means anything', async () => {
  // On Windows no name has a quote.
  const quoted = process.platform === 'win32' ? 'b' : '"b"';
  // The capital `.ZIP` also shows that the ending is compared without regard to case.
  const { id, archive } = otherWorld(`it's $(a) ${quoted};[c]%d%.ZIP`);
  await importWorld(serverDir, archive, log, signal);
  expect(readWorld(world)?.id).toBe(id);
  expect(lines).toEqual([`✅ ZIPからワールドをインポートしました: ${archive}`]);
});

test('what can’t be imported changes nothing', async () => {
  const { id } = makeWorld(world);
  const damaged = fs.readFileSync(otherWorld().archive);
  // Overwrites four bytes of a file's content and keeps the length, so the archive's structure
  // still holds and only the content is wrong.
  damaged.write('????', damaged.indexOf('"seed"'));
  const damagedFile = join(testFolder(), 'damaged.zip');
  fs.writeFileSync(damagedFile, damaged);
  const text = join(testFolder(), 'world.txt');
  fs.writeFileSync(text, '');

  const notAWorld = 'フォルダまたは.zipファイルのパスを指定してください';
  // The server folder and a folder around it are refused because the copy would land inside its
  // own source. `My/Castle` lies one level deeper than `findWorld` looks. The names that lead out
  // of the target stand beside a valid `level.dat`, so one bad name has to refuse the whole
  // archive.
  for (const [source, reason] of [
    ['/no/such/world', 'パスが見つかりません: /no/such/world'],
    [text, notAWorld],
    [serverDir, notAWorld],
    [join(serverDir, '..', '..'), notAWorld],
    [damagedFile, 'damaged file in the archive: level.dat'],
    [testFolder(), 'ワールドが見つかりません'],
    [archive({ 'Music/a.mp3': '', 'My/Castle/level.dat': '' }), 'ワールドが見つかりません'],
    [archive({ 'Castle/level.dat': '', 'Island/region/r.0.0.mca': '' }), 'ワールドがいくつも入っています'],
    [archive({ 'level.dat': '', '../level.dat': '' }), 'invalid relative path'],
    [archive({ 'level.dat': '', '..\\level.dat': '' }), 'invalid relative path'],
    [archive({ 'level.dat': '', '/tmp/level.dat': '' }), 'absolute path'],
    [archive({ 'level.dat': '', 'C:\\level.dat': '' }), 'absolute path'],
  ] as const) {
    await expect(importWorld(serverDir, source, log, signal)).rejects.toThrow(reason);
  }
  await expect(importPlugins(serverDir, serverDir, log, signal)).rejects.toThrow(
    '.zipファイルのパスを指定してください',
  );
  await expect(importPlugins(serverDir, archive({ 'a.jar': '', '../b.jar': '' }), log, signal)).rejects.toThrow();
  expect(readWorld(world)?.id).toBe(id);
  // The scraps are gone without polling, since `withScrap` waits for its own deleting even when
  // the work fails.
  expect(fs.readdirSync(serverDir)).toEqual(['world']);
  expect(lines).toEqual([]);
});

test('a world that the streamer puts in while the first one is being unpacked stays, until a reset', async () => {
  const first = otherWorld();
  // The import runs up to its first wait and then hands back, so the world on the next line is
  // there before `importWorld` asks whether the place is free. The answer is no, but the archive
  // is kept all the same, which the reset below relies on.
  const bringing = importFirstWorld(serverDir, first.archive, log, signal, () => !fs.existsSync(world));
  const { id } = makeWorld(world);
  await bringing;
  expect(readWorld(world)?.id).toBe(id);
  expect(lines).toEqual([]);
  await resetWorld(serverDir, log, signal);
  expect(readWorld(world)?.id).toBe(first.id);
});

test('copies that the streamer keeps beside the world stay, whatever he calls them', async () => {
  // `scrap-castle` lacks the 36 characters that `SCRAP` asks for, and `world-before` is brought
  // back only if there are scraps and no world.
  const copies = ['plugins-to-add', 'scrap-castle', 'world-before', 'world-old'];
  const worlds = copies.map((name) => makeWorld(join(serverDir, name)));
  makeWorld(world);
  tidyServerFolder(serverDir);
  await resetWorld(serverDir, log, signal);
  await contentOfFolder().toEqual([...copies, 'world'].sort());
  expect(copies.map((name) => readWorld(join(serverDir, name)))).toEqual(worlds);
});

test('a world that an earlier version was replacing when it died comes back, and one that the streamer has put away doesn’t', () => {
  const { id } = makeWorld(join(serverDir, 'world-before', 'world'));
  tidyServerFolder(serverDir);
  expect(fs.existsSync(world)).toBe(false);
  // A scrap with a full id shows that the program died at work. Only this makes the second tidying
  // take `world-before` for a world to bring back.
  makeWorld(join(serverDir, 'scrap-5b1f3c1e-8d0a-4c55-9e0b-2f6a7c1d9e10', 'world'));
  tidyServerFolder(serverDir);
  expect(readWorld(world)?.id).toBe(id);
});

test('a folder that Windows holds on to is tried again, and in the end the old world is back', async () => {
  const { id } = makeWorld(world);
  // `setImmediate` stays real, so the loops below can let pending file work go on while the clock
  // stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  // Refuses to move the new world out of its scrap folder, at a moment when the old one is already
  // out of its place.
  held = 'scrap-';
  // Elsewhere the code means that it isn't allowed.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('linux');
  await expect(importWorld(serverDir, otherWorld().folder, log, signal)).rejects.toThrow('held');
  expect(vi.getTimerCount()).toBe(0);

  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  // The expectation is attached before the clock moves, so the rejection has a handler when it
  // comes.
  const refused = expect(importWorld(serverDir, otherWorld().folder, log, signal)).rejects.toThrow('held');
  // A waiting timer means that the move was refused once and will be tried again.
  while (vi.getTimerCount() === 0) await new Promise(setImmediate);
  expect(fs.existsSync(world)).toBe(false);
  // Long enough for the retries to be given up, after which `ensureWorld` puts the old world back.
  await vi.advanceTimersByTimeAsync(5_200);
  await refused;
  expect(readWorld(world)?.id).toBe(id);

  const next = otherWorld();
  const imported = importWorld(serverDir, next.folder, log, signal);
  while (vi.getTimerCount() === 0) await new Promise(setImmediate);
  held = '';
  await vi.advanceTimersByTimeAsync(200);
  await imported;
  expect(readWorld(world)?.id).toBe(next.id);

  // The new one is in its place, so the old one may take its time.
  held = 'qvr-old-world';
  const last = otherWorld();
  // Both worlds have changed places by the time the leftovers can't be moved, so the import
  // succeeds after its retries, and the later tidying clears them away.
  const replaced = importWorld(serverDir, last.folder, log, signal);
  while (vi.getTimerCount() === 0) await new Promise(setImmediate);
  await vi.advanceTimersByTimeAsync(5_200);
  await replaced;
  held = '';
  vi.useRealTimers();
  tidyServerFolder(serverDir);
  expect(readWorld(world)?.id).toBe(last.id);
  await contentOfFolder().toEqual(['world']);
});

test('Japanese names that Windows has packed arrive as they were', async () => {
  // "表/能.yml": both characters end in a backslash in that encoding.
  const name = Buffer.from([0x95, 0x5c, 0x2f, 0x94, 0x5c, 0x2e, 0x79, 0x6d, 0x6c]);
  // Packs the file under nine underscores, one for each byte of the real name, so the lengths that
  // the archive records stay right when the bytes are exchanged.
  const source = archive({ [name.toString('latin1').replace(/./gsu, '_')]: 'text' });
  const bytes = fs.readFileSync(source);
  // A zip archive holds each name twice, before the content and in the directory at its end, so
  // every occurrence is replaced.
  for (let at = bytes.indexOf('_________'); at >= 0; at = bytes.indexOf('_________')) name.copy(bytes, at);
  fs.writeFileSync(source, bytes);
  await importPlugins(serverDir, source, log, signal);
  expect(fs.readFileSync(join(serverDir, 'plugins', '表', '能.yml'), 'utf8')).toBe('text');
});

test('names that Windows hasn’t are changed there, and of two that it takes for one the later file counts', async () => {
  const files = { 'What?/a:b.yml': 'odd', 'Config.yml': 'old', 'config.yml': 'new', 'a*.yml': 'old', 'a|.yml': 'new' };
  // Windows can't use names that end in a dot or a space, or device names such as `Con` and `aux`,
  // even with an ending. Each gets an underscore: `Con.yml` becomes `Con_.yml`.
  const unreachable = { './Caves v1./Con.yml': '', 'Caves v1./aux/b .yml ': '' };
  const source = archive({ ...files, ...unreachable });
  const plugins = join(serverDir, 'plugins');
  const namesThere = () => fs.readdirSync(plugins, { recursive: true, encoding: 'utf8' }).sort();
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  await importPlugins(serverDir, source, log, signal);
  expect(namesThere()).toEqual(
    [
      ...['Caves v1_', 'Caves v1_/Con_.yml', 'Caves v1_/aux_', 'Caves v1_/aux_/b .yml_'],
      ...['What_', 'What_/a_b.yml', 'a_.yml', 'config.yml'],
    ].map(normalize),
  );
  for (const name of ['config.yml', 'a_.yml']) expect(fs.readFileSync(join(plugins, name), 'utf8')).toBe('new');
  // The last line reports success and is cut off. The warnings name the earlier file of each pair
  // as the archive spells it, not as it would be on the disk.
  expect(lines.slice(0, -1)).toEqual(
    ['Config.yml', 'a*.yml'].map((name) => `⚠️ 同じ名前になるファイルがもう1つあるため、入れませんでした: ${name}`),
  );
});

test('a file that an archive holds twice is the later one', async () => {
  const source = archive({ 'a.yml': 'old', 'b.yml': 'new' });
  // An object can't have one key twice, so the second file is renamed in the finished archive.
  // Both names are equally long, and latin1 carries every byte there and back unchanged.
  fs.writeFileSync(source, fs.readFileSync(source, 'latin1').replaceAll('b.yml', 'a.yml'), 'latin1');
  await importPlugins(serverDir, source, log, signal);
  expect(fs.readFileSync(join(serverDir, 'plugins', 'a.yml'), 'utf8')).toBe('new');
});

test('an archive that the disk can’t take is refused at once, and a single large file can be given up', async () => {
  const source = archive({ 'level.dat': Buffer.alloc(1_000_000) });
  // One byte too few. The message still asks for 0.1 GB, so the missing amount is rounded up.
  freeBytes = 999_999;
  await expect(importWorld(serverDir, source, log, signal)).rejects.toThrow('あと0.1GB空けてから');
  expect(fs.readdirSync(serverDir)).toEqual([]);
  // Exactly enough, so the refusal below comes from the signal and not from the disk.
  freeBytes = 1_000_000;
  let asked = 0;
  const givenUp = {
    throwIfAborted() {
      // The sixth question aborts. The archive has a single file, so unpacking must ask repeatedly
      // while it works on that file. `unzip` is called directly, since `AbortSignal.any` in the
      // import takes only real signals.
      if (++asked > 5) throw new Error('given up');
    },
  } as AbortSignal;
  await expect(unzip(source, serverDir, givenUp)).rejects.toThrow('given up');
});
