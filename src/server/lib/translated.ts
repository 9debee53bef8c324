import { join } from 'node:path';
import { type Dictionary, readDictionary } from '../../common/dictionary.ts';
import { fillPhrase } from '../../rules/phrases.ts';
import type { Services } from '../services.ts';

/** Where the dictionaries are, and which one is read at the moment. */
export type LanguageChoice = Pick<Services['config'], 'AUTH_UI_LANG' | 'PROGRAM_DIR'>;

/** By folder and language. */
const dictionaries = new Map<string, Dictionary>();

/**
 * A text that the server writes where no page translates it, in the language that the streamer has chosen at the moment:
 * what stands in the game, and the names of new things.
 */
export function translated(
  { AUTH_UI_LANG, PROGRAM_DIR }: LanguageChoice,
  text: string,
  values: Readonly<Record<string, unknown>> = {},
): string {
  const wordsOf = (language: string): Dictionary => {
    const i18nDir = join(PROGRAM_DIR, 'public', 'i18n');
    const key = join(i18nDir, language);
    const words = dictionaries.get(key) ?? readDictionary(i18nDir, `${language}-screen`);
    dictionaries.set(key, words);
    return words;
  };
  const isJapanese = !/^[a-z]{2}$/.test(AUTH_UI_LANG) || AUTH_UI_LANG === 'ja';
  return fillPhrase((!isJapanese && (wordsOf(AUTH_UI_LANG)[text] || wordsOf('en')[text])) || text, values);
}
