/** The page's translations. They come with a script that other pages load too, and that may be missing. */

interface Translations {
  lang: string;
  dir: 'ltr' | 'rtl';
  t(text: string, values?: Values): string;
  tr(text: string): string;
}

type Values = Readonly<Record<string, string | number>>;

// It is loaded after this file, so that every call looks for it anew.
const translations = () => (window as { QVR_I18N?: unknown }).QVR_I18N as Translations | undefined;

/**
 * A sentence with values in it, for places that the page's own translation doesn't reach, and for sentences whose key has
 * `{names}`. Plain texts of the page need nothing: they are translated where they stand.
 */
export function TX(text: string, values: Values = {}): string {
  const found = translations()?.t(text, values);
  if (found !== undefined) return found;
  return text.replace(/\{(\w+)\}/g, (name, key) => (Object.hasOwn(values, key) ? String(values[key]) : name));
}

/** A text as the page will show it, for one that is taken apart before it stands there. */
export function pageText(text: string): string {
  return translations()?.tr(text) ?? text;
}

export function JA_VIEWER(): boolean {
  return (translations()?.lang ?? 'ja') === 'ja';
}
