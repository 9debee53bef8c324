/**
 * `npx node practice/updates.ts` is `npm start` as the streamer has it from an installer, on the day when a newer version
 * comes out: it is fetched, offered, and runs after a restart.
 */
import { cpSync, existsSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { programFile, versionsFolder } from '../src/shell/updater/versions.ts';
import { startReleases } from './updates/releases.ts';

const ROOT = join(import.meta.dirname, '..');
const PARTS = ['package.json', 'public', 'resources', 'src', 'views'];
const NEWEST = '999.0.0';

// The program that comes back inherits what start.ts has put there for the one before it.
const { PRACTICE_FIRST_START: firstStart } = process.env;
if (firstStart) process.env = JSON.parse(firstStart);
process.env.PRACTICE_FIRST_START = firstStart ?? JSON.stringify(process.env);

const userDataDir = process.env.USER_DATA || join(ROOT, '.data');
const programDir = join(userDataDir, 'installed');
const newerDir = join(versionsFolder(userDataDir), NEWEST);

if (!firstStart) {
  for (const path of [programDir, newerDir]) rmSync(path, { recursive: true, force: true });
  for (const part of PARTS) cpSync(join(ROOT, part), join(programDir, part), { recursive: true });
  // The packages of all copies.
  const packages = join(userDataDir, 'node_modules');
  if (!existsSync(packages)) symlinkSync(join(ROOT, 'node_modules'), packages, 'junction');
}
const releases = await startReleases();
// The maker has moved since the last start.
for (const copy of [programDir, newerDir].filter((path) => existsSync(path))) {
  writeFileSync(join(copy, 'updates.json'), JSON.stringify(releases.updates));
}
const manifest = JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8'));
releases.publish(NEWEST, { ...filesOf(PARTS), 'package.json': JSON.stringify({ ...manifest, version: NEWEST }) });

process.env.PRACTICE_PROGRAM = programFile(programDir, userDataDir);
await import('./start.ts');

function filesOf(parts: string[]): Record<string, Buffer> {
  const paths = parts.flatMap((part) =>
    statSync(join(ROOT, part)).isFile()
      ? [part]
      : readdirSync(join(ROOT, part), { recursive: true, encoding: 'utf8' }).map((name) => join(part, name)),
  );
  const files = paths.filter((path) => statSync(join(ROOT, path)).isFile());
  return Object.fromEntries(files.map((path) => [path, readFileSync(join(ROOT, path))]));
}
