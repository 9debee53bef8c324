/**
 * Shows a page in the language of whoever reads it. Pages are written in Japanese; their texts are the keys of the
 * dictionaries, which come as scripts of their own. On a Japanese page nothing happens.
 */

import { chooseLanguage, type Language, NAMES, norm, RTL, TAGS } from '../../rules/languages.ts';
import { createDictionary, type Dictionary } from './i18n/dictionary.ts';
import { createPageTexts } from './i18n/page-texts.ts';

/** What a page may say before this script runs. */
interface PageSettings {
  __QVR_FORCE_LANG?: unknown;
  __QVR_SITE_LANG?: unknown;
  /** The page brings its dictionaries itself, and keeps its layout. */
  __QVR_I18N_SYNC?: unknown;
  /** Where the files are, and which version of each. */
  __QVR_I18N_BASE?: unknown;
  __QVR_AV?: Readonly<Record<string, string>>;
}

const page = window as Window & PageSettings;
const lang = pageLanguage();
const dir = RTL.includes(lang) ? 'rtl' : 'ltr';
const dictionary = createDictionary(lang);
const translatePage = createPageTexts(dictionary.find);
let hasStarted = false;

const QVR_I18N = Object.freeze({
  lang,
  dir,
  SUPPORTED: Object.keys(NAMES),
  NAMES,
  RTL,
  t: dictionary.t,
  tr: dictionary.tr,

  /** The dictionaries call it. The page waits for its own language, so that it never shows two at once. */
  add(code: string, table: Parameters<Dictionary['add']>[1]): void {
    dictionary.add(code, table);
    if (lang === 'ja' || (code !== lang && !(code === 'en' && hasStarted))) return;
    translatePage();
    if (!hasStarted) translateDialogs();
    hasStarted = true;
    // For what takes its words from here in place of being translated where it stands.
    dispatchEvent(new Event('translated'));
  },

  /** For this page and all others of its server, from now on. */
  set(tag: string): void {
    const code = norm(tag);
    if (!code) return;
    const secure = location.protocol === 'https:' ? '; secure' : '';
    // biome-ignore lint/suspicious/noDocumentCookie: the other way is missing where a page isn't encrypted.
    document.cookie = `qvr_lang=${code}; path=/; max-age=${365 * 24 * 60 * 60}; samesite=lax${secure}`;
    openIn(code);
  },

  /** The member site's page of this path that is written in the page's language. */
  page: (path: string): string => (lang !== 'ja' && /^\/(guide|media)(?![^/?#])/.test(path) ? `/${lang}${path}` : path),
});

Object.assign(window, { QVR_I18N });
if (lang !== 'ja') setUpPage();

function pageLanguage(): Language {
  try {
    return chooseLanguage({
      forced: page.__QVR_FORCE_LANG,
      cookie: document.cookie,
      userAgent: navigator.userAgent,
      site: page.__QVR_SITE_LANG,
      device: navigator.languages,
    });
  } catch {
    return 'ja';
  }
}

function setUpPage() {
  const root = document.documentElement;
  root.lang = (lang !== 'zh' && TAGS[lang]) || lang;
  if (page.__QVR_I18N_SYNC) return;
  if (dir === 'rtl') {
    root.dir = dir;
    const link = document.createElement('link');
    Object.assign(link, { id: 'qvr-rtl-css', rel: 'stylesheet', href: addressOf('i18n/rtl.css') });
    document.head.append(link);
  }
  for (const code of new Set(['en', lang])) {
    const script = document.createElement('script');
    // They hold nothing up, and still run one after the other.
    Object.assign(script, { async: false, src: addressOf(`i18n/${code}-screen.js`) });
    document.head.append(script);
  }
}

/** Some pages have an address for each language. */
function openIn(code: Language) {
  const link = document.querySelector<HTMLLinkElement>(`link[rel~="alternate"][hreflang="${TAGS[code] ?? code}" i]`);
  const address = new URL(link?.href ?? location.href);
  if (address.pathname === location.pathname) {
    location.reload();
  } else {
    address.search = location.search;
    location.assign(address);
  }
}

function addressOf(file: string): string {
  const { __QVR_I18N_BASE: base, __QVR_AV: versions = {} } = page;
  const version = (Object.hasOwn(versions, file) && versions[file]) || `h${Math.floor(Date.now() / 3_600_000)}`;
  return `${typeof base === 'string' ? base.replace(/\/+$/, '') : ''}/${file}?v=${version}`;
}

/** The browser's own questions stand beside the page. */
function translateDialogs() {
  const { alert, confirm, prompt } = window;
  const words = (message: unknown) => (typeof message === 'string' ? dictionary.tr(message) : message) as string;
  window.alert = (message) => alert(words(message));
  window.confirm = (message) => confirm(words(message));
  window.prompt = (message, typed) => prompt(words(message), typed);
}
