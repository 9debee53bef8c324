/**
 * `npm run plugin` builds the plugin that runs gifts' commands in the game. Its jar lies in the tree, so only who
 * changes the plugin needs a Java compiler, of version 17 or later.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { makeZip } from '../practice/minecraft/zip.ts';
import { removeOtherVersions } from '../src/server/minecraft/folder/common-plugins.ts';
import { readPluginInfo } from '../src/server/minecraft/folder/plugin-info.ts';

const ROOT = join(import.meta.dirname, '..');
export const JARS = join(ROOT, 'resources', 'plugins', 'common');
const PLUGIN = join(ROOT, 'plugins', 'as-player');
const SOURCE = 'plumivo/AsPlayerBridge.java';

/** The compiler's version; 0 where none is new enough. */
export function javaCompiler(): number {
  try {
    const version = Number(/\d+/.exec(execFileSync('javac', ['-version'], { encoding: 'utf8' }))?.[0]);
    return version >= 17 ? version : 0;
  } catch {
    return 0;
  }
}

/** Compiles a program that uses the server's plugin interface, and hands over the folder with its classes. */
export function withClasses<T>(source: string, options: string[], use: (folder: string) => T): T {
  const folder = mkdtempSync(join(tmpdir(), 'classes-'));
  try {
    const declarations = ['-sourcepath', join(PLUGIN, 'server-api')];
    const form = ['--release', '17', '-encoding', 'UTF-8', '-Xlint'];
    execFileSync('javac', [...form, ...declarations, ...options, '-d', folder, source], { stdio: 'inherit' });
    return use(folder);
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** What the jar holds besides its classes. The source shows on every machine what they were made from. */
export function readSources(): Record<string, string> {
  return Object.fromEntries(['plugin.yml', SOURCE].map((file) => [file, readFileSync(join(PLUGIN, file), 'utf8')]));
}

/** The same source and compiler give the same bytes. */
export function buildJar(): Buffer {
  // Without the declarations' own classes: the server has the real ones.
  return withClasses(join(PLUGIN, SOURCE), ['-implicit:none'], (folder) => {
    const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('.class'));
    const classes = files.sort().map((file) => [file.replaceAll('\\', '/'), readFileSync(join(folder, file))]);
    const manifest = `Manifest-Version: 1.0\r\nBuild-Jdk-Spec: ${javaCompiler()}\r\n\r\n`;
    return makeZip({ 'META-INF/MANIFEST.MF': manifest, ...readSources(), ...Object.fromEntries(classes) });
  });
}

if (import.meta.main) {
  if (!javaCompiler())
    throw new Error('This takes a Java compiler, version 17 or later: no such `javac` is on the path.');
  const jar = buildJar();
  const info = readPluginInfo(jar);
  const name = `${info?.name}-${info?.version}.jar`;
  writeFileSync(join(JARS, name), jar);
  removeOtherVersions(JARS, name, console.log);
  console.log(`${name}: ${jar.length} bytes`);
}
