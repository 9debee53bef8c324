import { join } from 'node:path';

/** Parts of the browser, and of what stands around it, that a practice machine doesn't have. */
const STAND_INS = ['bluetooth', 'browser-voice', 'phone-app'];

export const STAND_IN_FILES = STAND_INS.map((name) => join(import.meta.dirname, '..', '..', 'pages', `${name}.ts`));
/** Before the editor starts, which looks then for what there is. */
export const STAND_IN_SCRIPTS = scriptsOf(STAND_INS);

export function scriptsOf(names: readonly string[]): string {
  return names.map((name) => `<script type="module" src="/editor/${name}.js"></script>`).join('');
}
