/**
 * Builds the browser code. Each script and each style sheet that lies directly in these folders becomes one file of the
 * same name in `public/`: a classic script, for streaming software runs engines from Chromium 95 on, and pages of the
 * member site load the same files by name.
 */
import { createHash } from 'node:crypto';
import { readdirSync, renameSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';

const FOLDERS = ['src/pages', 'src/pages/overlays'];

/** A short mark of each built file's content, by name. Pages ask for files with it, because browser sources keep them. */
const VERSIONS = 'public/versions.json';

/** The built files' names, each with its source. */
export function pageFiles(): Map<string, string> {
  const sources = FOLDERS.flatMap((folder) => readdirSync(folder).map((name) => join(folder, name)));
  return new Map(
    sources
      .filter((source) => /\.(ts|css)$/.test(source) && !/\.(test|d)\.ts$/.test(source))
      .map((source) => [basename(source).replace(/\.ts$/, '.js'), source]),
  );
}

/** Throws when a source has a mistake, after it has said on the console which. */
export async function bundle(sources: Iterable<string>): Promise<Map<string, Uint8Array>> {
  const { build } = await import('esbuild');
  const { outputFiles } = await build({
    entryPoints: [...sources].map((source) => ({ in: source, out: basename(source).replace(/\.\w+$/, '') })),
    outdir: 'public',
    write: false,
    bundle: true,
    format: 'iife',
    target: 'chrome95',
    charset: 'utf8',
    // Addresses in style sheets, not files of the build.
    external: ['/fonts/*', '/overlays/*'],
    loader: { '.svg': 'dataurl' },
  });
  return new Map(outputFiles.map(({ path, contents }) => [basename(path), contents]));
}

export async function buildPages(): Promise<void> {
  const built = await bundle(pageFiles().values());
  const versions = [...built].map(([name, contents]) => [
    name,
    createHash('sha256').update(contents).digest('hex').slice(0, 8),
  ]);
  for (const [name, contents] of built) write(join('public', name), contents);
  write(VERSIONS, JSON.stringify(Object.fromEntries(versions)));
}

/** A server that runs meanwhile never serves half a file. */
function write(file: string, contents: Uint8Array | string) {
  const unfinished = `${file}.${process.pid}.new`;
  writeFileSync(unfinished, contents);
  renameSync(unfinished, file);
}
