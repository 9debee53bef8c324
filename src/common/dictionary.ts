import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { runInNewContext } from 'node:vm';

/** Japanese texts and what they are in another language. */
export type Dictionary = Readonly<Record<string, string>>;

/** The dictionaries are scripts for pages, which hand their table over to a module as well. Empty where there is none. */
export function readDictionary(i18nDir: string, name: string): Dictionary {
  const module = { exports: {} };
  try {
    // Loaded as a module it would be one of this program's kind, and those know no `module` to hand anything to.
    runInNewContext(readFileSync(join(i18nDir, `${name}.js`), 'utf8'), { module });
  } catch {
    // A text in Japanese is better than none.
  }
  return module.exports;
}
