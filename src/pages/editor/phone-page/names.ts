import { liveNames } from './live.ts';

/** Everything that the site's phone page calls. These names are fixed: the site has them, too. */
export function nameForPhonePage(): void {
  Object.assign(window, { ...liveNames });
}
