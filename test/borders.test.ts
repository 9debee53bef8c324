import { readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { expect, test } from 'vitest';

const SRC = join(import.meta.dirname, '..', 'src');

/**
 * What each part of src/ may import besides itself. Every feature of the server and of the editor, folder or file, is a
 * part; one without a line of its own has that of the folder that it is in.
 */
const MAY_IMPORT: Record<string, string[]> = {
  rules: [],
  common: ['rules'],
  pages: ['rules'],
  shell: ['rules', 'common'],
  server: ['rules', 'common', 'server/lib', 'server/services.ts'],
  'pages/editor': [
    'rules',
    'pages',
    'pages/editor/ui',
    'pages/editor/saving',
    'pages/editor/frame',
    'pages/editor/boot.ts',
  ],
  'pages/editor/ui': ['rules'],
  'pages/editor/saving': ['rules'],
  'pages/editor/frame': ['rules', 'pages/editor/ui', 'pages/editor/saving', 'pages/editor/boot.ts'],
};
/** The rule library is one for everybody, whatever files it is made of: others import it from these two. */
const LIBRARY = join('rules', 'matching');
const LIBRARY_FACES = ['trigger-match.ts', 'effects.ts'].map((file) => join(LIBRARY, file));
/** Here the features meet: these may import all of their process. */
const MEETING_PLACES: Record<string, RegExp> = {
  'server/index.ts': /^(server|common|rules)\b/,
  'server/services.ts': /^(server|common|rules)\b/,
  'pages/earlier': /^(pages|rules)\b/,
};
/** These folders of the editor hold its features, a folder each. */
const FEATURE_GROUPS = new Set(['devices', 'sets', 'rules', 'live', 'overlay', 'tabs', 'phone', 'site']);
const EDITOR_ENTRY = /^pages\/editor\/studio[\w-]*\.tsx?$/;
/** What is started by its name: the program, its server, each built page, and what the member site runs. */
const ENTRY =
  /^(shell\/(main|electron)\.js|server\/start\.js|pages\/((libraries|overlays)\/)?[\w-]+\.ts|pages\/editor\/studio[\w-]*\.tsx?|pages\/earlier\/[\w-]+\.tsx|server\/platforms\/kick\/official-api\.ts)$/;
/** Of the editor, but no view has it: developers see it on a practice page, and what the streamer loads is free of it. */
const ONLY_IN_PRACTICE = join('pages', 'editor', 'checklist', 'index.tsx');

const sources = readdirSync(SRC, { recursive: true, encoding: 'utf8' });
// A test may import what it needs.
const files = sources.filter((file) => /(?<!\.test)\.tsx?$/.test(file));
const entries = sources.filter((file) => ENTRY.test(file.replaceAll(sep, '/')));

test('every file imports only what its place in the tree allows', () => {
  expect(files.flatMap(straysOf)).toEqual([]);
});

test('no modules of the pages import each other in a ring, or a constant is undefined in the built file', () => {
  const editor = files.filter((file) => /^pages\/(editor|earlier)/.test(partOf(file)));
  const imports = new Map(editor.map((file) => [file, importsOf(file, 'values').map((name) => targetOf(file, name))]));
  const done = new Set<string>();
  const ringFrom = (file: string, way: string[]): string[] => {
    if (way.includes(file)) return [...way.slice(way.indexOf(file)), file];
    if (done.has(file)) return [];
    const ring = (imports.get(file) ?? []).map((next) => ringFrom(next, [...way, file])).find((found) => found.length);
    done.add(file);
    return ring ?? [];
  };
  expect(editor.flatMap((file) => ringFrom(file, []))).toEqual([]);
});

test('every file is reached from where something starts, and every part of the editor is started', () => {
  const reached = reachedFrom([...entries, ONLY_IN_PRACTICE]);
  expect(files.filter((file) => !reached.has(file))).toEqual([]);

  const faces = files.filter(
    (file) => partOf(file).startsWith('pages/editor/') && /^index\.tsx?$/.test(basename(file)),
  );
  const starts = faces.flatMap((file) => textOf(file).match(/(?<=^export (async )?function )start[A-Z]\w*/gm) ?? []);
  const begun = entries
    .filter((file) => EDITOR_ENTRY.test(partOf(file)))
    .map(textOf)
    .join();
  expect(starts.filter((name) => !begun.includes(name))).toEqual([]);
});

test('the program loads nothing of the pages that only the member site has', () => {
  const own = entries.filter((file) => /^studio(?!-site|-phone)/.test(basename(file)));
  expect(own.length).toBeGreaterThan(1);
  const foreign = /^pages\/editor\/(phone|site)\//;
  expect([...reachedFrom(own, 'values')].filter((file) => foreign.test(partOf(file)))).toEqual([]);
});

test('everything in the services is made, which no type can tell', () => {
  const names = textOf(join('server', 'services.ts')).match(/(?<=^ {2})\w+(?=: \w+;$)/gm) ?? [];
  const index = textOf(join('server', 'index.ts'));
  expect(names).toContain('gifts');
  expect(names.filter((name) => !index.includes(`services.${name} = `))).toEqual([]);
});

function reachedFrom(starts: readonly string[], which?: 'values'): Set<string> {
  const reached = new Set(starts);
  for (const file of reached) {
    for (const name of importsOf(file, which)) if (name.startsWith('.')) reached.add(targetOf(file, name));
  }
  return reached;
}

function straysOf(file: string): string[] {
  const part = partOf(file);
  const place = Object.keys(MAY_IMPORT).findLast((name) => part === name || part.startsWith(`${name}/`)) ?? '';
  const allowed = [part, ...(MAY_IMPORT[place] ?? [])];
  const mayImport = (name: string) => {
    if (!name.startsWith('.')) return part !== 'rules'; // Packages: rules do without.
    const path = targetOf(file, name);
    if (part !== 'rules' && dirname(path) === LIBRARY && !LIBRARY_FACES.includes(path)) return false;
    const target = partOf(path);
    if (EDITOR_ENTRY.test(target)) return false;
    if (EDITOR_ENTRY.test(part)) return true;
    // A feature of the editor shows the others its index.
    const isFace =
      place === 'pages/editor' && target.startsWith('pages/editor/') && /^index\.tsx?$/.test(basename(path));
    return allowed.includes(target) || isFace || MEETING_PLACES[part]?.test(target) === true;
  };
  return importsOf(file)
    .filter((name) => !mayImport(name))
    .map((name) => `${file} may not import ${name}`);
}

/** `values`: without what is imported for its type alone, and is gone in the built file. */
function importsOf(file: string, which: 'all' | 'values' = 'all'): string[] {
  const source = textOf(file);
  const text = which === 'all' ? source : source.replace(/\b(?:import|export) type [^;]*;/g, '');
  return Array.from(text.matchAll(/\b(?:from |import |import\()'([^']+)'/g), ([, name = '']) => name);
}

function textOf(file: string): string {
  return readFileSync(join(SRC, file), 'utf8');
}

function targetOf(file: string, name: string): string {
  return relative(SRC, resolve(SRC, dirname(file), name));
}

/** "server/http" for src/server/http/gate.ts, "server/config.ts" for that file, "rules" for all of src/rules. */
function partOf(file: string): string {
  const steps = file.split(sep);
  return steps.slice(0, depthOf(steps)).join('/');
}

function depthOf([top, page, group = '']: string[]): number {
  if (top === 'server') return 2;
  if (top !== 'pages') return 1;
  if (page === 'editor') return FEATURE_GROUPS.has(group) ? 4 : 3;
  // One part, made of the editor's.
  return page === 'earlier' ? 2 : 1;
}
