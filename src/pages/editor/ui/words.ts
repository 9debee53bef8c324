/** The page's translations. They come with a script that other pages load too, and that may be missing. */
import { signal } from '@preact/signals';
import { fillPhrase } from '../../../rules/phrases.ts';

interface Translations {
  lang: string;
  /** Each language's own name by its code, in the order in which they are offered. */
  NAMES: Readonly<Record<string, string>>;
  set(lang: string): void;
  t(text: string, values?: Values): string;
  tr(text: string): string;
  page(path: string): string;
}

type Values = Readonly<Record<string, string | number>>;

declare module 'preact' {
  interface HTMLAttributes<RefType extends EventTarget = EventTarget> {
    /** For what somebody has named. Never `false`: Preact writes that as an attribute that is there, too. */
    'data-no-i18n'?: true | undefined;
  }
}

/** How often tables have come: maybe after the page's first texts. */
const tables = signal(0);
globalThis.addEventListener?.('translated', () => {
  tables.value++;
});

function translations(): Translations | undefined {
  // Whoever draws with these words draws again when tables come.
  void tables.value;
  // It is loaded after this file, so that every call looks for it anew.
  return (globalThis as { QVR_I18N?: Translations }).QVR_I18N;
}

/**
 * A sentence with values in it, for places that the page's own translation doesn't reach, and for sentences whose key has
 * `{names}`. Plain texts of the page need nothing: they are translated where they stand.
 */
export function TX(text: string, values: Values = {}): string {
  return translations()?.t(text, values) ?? fillPhrase(text, values);
}

/** A text as the page will show it, for one that is taken apart before it stands there. */
export function pageText(text: string): string {
  return translations()?.tr(text) ?? text;
}

/**
 * For one word that other languages have two for, and for a text without Japanese letters, which is no key itself: `key` is
 * the text with a note in front, （順番の）並べ替え, and has translations of its own.
 */
export function keyedText(key: string, text: string, values: Values = {}): string {
  return TX(key) === key ? text : TX(key, values);
}

/** Where the member site has a page of its own in the page's language. */
export function pageAddress(path: string): string {
  return translations()?.page(path) ?? path;
}

export function JA_VIEWER(): boolean {
  return (translations()?.lang ?? 'ja') === 'ja';
}

/** The page's language for the browser's own words, such as the names of countries. */
export function pageTag(): string {
  const lang = globalThis.document?.documentElement.lang || 'ja';
  // Ours for the traditional script; the browser takes it for the other one.
  return lang === 'zh' ? 'zh-Hant' : lang;
}

/** The languages to choose from, and the page's own. */
export function languages(): { page: string; names: Readonly<Record<string, string>> } {
  const { lang = 'ja', NAMES = {} } = translations() ?? {};
  return { page: lang, names: NAMES };
}

/** The page loads again in it. */
export function setLanguage(lang: string): void {
  translations()?.set(lang);
}

/** Somebody's own words, with the marks of the page's language around them. */
export function quoted(words: string): string {
  return keyedText('（探した言葉の）「{x}」', `「${words}」`, { x: words });
}
