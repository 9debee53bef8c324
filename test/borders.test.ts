import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { expect, test } from 'vitest';

const SRC = join(import.meta.dirname, '..', 'src');

/** What each part of src/ may import besides itself. Every feature of the server, folder or file, is a part. */
const MAY_IMPORT: Record<string, string[]> = {
  rules: [],
  common: ['rules'],
  pages: ['rules'],
  shell: ['rules', 'common'],
  server: ['rules', 'common', 'server/lib', 'server/services.ts'],
};
/** The rule library is one for everybody, whatever files it is made of: others import it from these two. */
const LIBRARY = join('rules', 'matching');
const LIBRARY_FACES = ['trigger-match.ts', 'effects.ts'].map((file) => join(LIBRARY, file));
/** Here the features meet: these may import all of the server. */
const MEETING_PLACES = ['server/index.ts', 'server/services.ts'];

test('every file imports only what its place in the tree allows', () => {
  const files = readdirSync(SRC, { recursive: true, encoding: 'utf8' });
  // A test may import what it needs.
  const strays = files.filter((file) => /(?<!\.test)\.tsx?$/.test(file)).flatMap(straysOf);
  expect(strays).toEqual([]);
});

function straysOf(file: string): string[] {
  const part = partOf(file);
  const allowed = [part, ...(MAY_IMPORT[part.split('/')[0] ?? ''] ?? [])];
  const mayImport = (name: string) => {
    if (!name.startsWith('.')) return part !== 'rules'; // Packages: rules do without.
    const path = relative(SRC, resolve(SRC, dirname(file), name));
    if (part !== 'rules' && dirname(path) === LIBRARY && !LIBRARY_FACES.includes(path)) return false;
    const target = partOf(path);
    return allowed.includes(target) || (MEETING_PLACES.includes(part) && /^(server|common|rules)\b/.test(target));
  };
  return importsOf(file)
    .filter((name) => !mayImport(name))
    .map((name) => `${file} may not import ${name}`);
}

function importsOf(file: string): string[] {
  const imports = readFileSync(join(SRC, file), 'utf8').matchAll(/\b(?:from |import |import\()'([^']+)'/g);
  return Array.from(imports, ([, name = '']) => name);
}

/** "server/http" for src/server/http/gate.ts, "server/config.ts" for that file, "rules" for all of src/rules. */
function partOf(file: string): string {
  const steps = file.split(sep);
  return steps.slice(0, steps[0] === 'server' ? 2 : 1).join('/');
}
