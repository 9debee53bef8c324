import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type Dictionary, readDictionary } from '../common/dictionary.ts';
import { fillPhrase, readPhrase, valuesIn } from '../rules/phrases.ts';

/** The language of the few texts that the shell shows itself. */
export interface Language {
  uiLangNow(hint?: string): string;
  /** A Japanese text in the language of the hint, the account or the system; the text itself where none is known. */
  trMain(text: string, hint?: string): string;
}

interface LanguageSources {
  /** The folder of the pages' dictionaries. */
  i18nDir: string;
  /** Of the signed-in account; empty when unknown. */
  rememberedLang(): string;
  systemLocale(): string;
}

export function createLanguage({ i18nDir, rememberedLang, systemLocale }: LanguageSources): Language {
  const uiDicts = new Map<string, Dictionary>();

  function isKnown(code: string | undefined): code is string {
    if (code === 'ja') return true;
    return /^[a-z]{2}$/.test(code ?? '') && existsSync(join(i18nDir, `${code}-screen.js`));
  }

  function uiLangNow(hint?: string): string {
    if (isKnown(hint)) return hint;
    const remembered = rememberedLang();
    if (isKnown(remembered)) return remembered;
    const system = systemLocale().slice(0, 2).toLowerCase() || 'ja';
    return isKnown(system) ? system : 'en';
  }

  function dictionary(code: string): Dictionary {
    let words = uiDicts.get(code);
    if (!words) {
      words = { ...readDictionary(i18nDir, `${code}-screen`), ...readDictionary(i18nDir, code) };
      uiDicts.set(code, words);
    }
    return words;
  }

  return {
    uiLangNow,
    trMain(text, hint) {
      const code = uiLangNow(hint);
      return code === 'ja' ? text : translate(text, dictionary(code));
    },
  };
}

function translate(text: string, words: Dictionary): string {
  if (Object.hasOwn(words, text)) return words[text] ?? text;
  for (const [key, translation] of Object.entries(words)) {
    const values = key.includes('{') && valuesIn(text, readPhrase(key));
    if (values) return fillPhrase(translation, values);
  }
  return text;
}
