import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { errorText } from '../../common/error-text.ts';
import type { Services } from '../services.ts';

/** The elements that let a page show itself in the streamer's language. Empty where there is no translation. */
export function languageScripts({
  CHOSEN_LANG,
  PROGRAM_DIR,
}: Pick<Services['config'], 'CHOSEN_LANG' | 'PROGRAM_DIR'>): string {
  const publicDir = join(PROGRAM_DIR, 'public');
  try {
    if (!existsSync(join(publicDir, 'i18n.js'))) return '';
    const dictionaries = readdirSync(join(publicDir, 'i18n')).filter((name) => /^[a-z]{2}\.js$/.test(name));
    const files = ['i18n.js', ...dictionaries.sort().map((name) => `i18n/${name}`)];
    const elements = files.map((name) => `<script src="/${name}"></script>\n`);
    const language = /^[a-z]{2}$/.test(CHOSEN_LANG)
      ? `<script>window.__QVR_SITE_LANG = "${CHOSEN_LANG}";</script>\n`
      : '';
    return language + elements.join('');
  } catch (error) {
    console.error('[i18n] 画面に言葉の表を付けられない:', errorText(error));
    return '';
  }
}
