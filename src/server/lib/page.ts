import { readFileSync } from 'node:fs';
import { join } from 'node:path';

type Globals = Readonly<Record<string, unknown>>;

/** A page from `views/`, as it is sent. `scripts` are the last elements of its body. */
export function readPage(programDir: string, file: string, globals: Globals, scripts = ''): string {
  const html = readFileSync(join(programDir, 'views', file), 'utf8').replace('</body>', () => `${scripts}</body>`);
  const versions = JSON.parse(readFileSync(join(programDir, 'public', 'versions.json'), 'utf8'));
  return fillPage(html, globals, versions);
}

/**
 * Puts in what the page's scripts find when they load, and asks for each built file by its version, for browser sources
 * keep files for long.
 */
export function fillPage(html: string, globals: Globals, versions: Readonly<Record<string, string>>): string {
  const scripts = Object.entries(globals).map(([name, value]) => {
    // A viewer's name may hold "</script>".
    const json = JSON.stringify(value)?.replace(/</g, '\\u003c');
    return json === undefined ? '' : `<script>window.${name} = ${json};</script>`;
  });
  return html
    .replace(/(?<= (?:src|href)="\/)[\w/-]+\.(?:js|css)(?=")/g, (file) => {
      const version = versions[file];
      return version ? `${file}?v=${version}` : file;
    })
    .replace(/<!--__\w+__-->/, () => scripts.join(''));
}
