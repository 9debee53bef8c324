/** Each language's own name, in the order in which they are offered. */
export const NAMES = {
  ja: '日本語',
  en: 'English',
  es: 'Español',
  pt: 'Português',
  id: 'Bahasa Indonesia',
  ko: '한국어',
  zh: '繁體中文',
  vi: 'Tiếng Việt',
  th: 'ไทย',
  tr: 'Türkçe',
  fr: 'Français',
  de: 'Deutsch',
  ru: 'Русский',
  it: 'Italiano',
  ar: 'العربية',
  pl: 'Polski',
  uk: 'Українська',
  cn: '简体中文',
  nl: 'Nederlands',
  ro: 'Română',
  tl: 'Filipino',
  cs: 'Čeština',
  et: 'Eesti',
  sv: 'Svenska',
  hu: 'Magyar',
  he: 'עברית',
  ms: 'Bahasa Melayu',
  hi: 'हिन्दी',
  ur: 'اردو',
  bn: 'বাংলা',
  ta: 'தமிழ்',
  te: 'తెలుగు',
  mr: 'मराठी',
  ne: 'नेपाली',
  fa: 'فارسی',
  kk: 'Қазақ тілі',
  uz: 'Oʻzbekcha',
  az: 'Azərbaycanca',
  el: 'Ελληνικά',
  da: 'Dansk',
  nb: 'Norsk bokmål',
  fi: 'Suomi',
  sk: 'Slovenčina',
  bg: 'Български',
  sr: 'Српски',
  hr: 'Hrvatski',
  km: 'ខ្មែរ',
  my: 'မြန်မာ',
  sw: 'Kiswahili',
  lv: 'Latviešu',
  lt: 'Lietuvių',
  sl: 'Slovenščina',
  ca: 'Català',
  ka: 'ქართული',
  hy: 'Հայերեն',
  mn: 'Монгол',
  lo: 'ລາວ',
  si: 'සිංහල',
  am: 'አማርኛ',
  ha: 'Hausa',
  yo: 'Yorùbá',
  zu: 'isiZulu',
} as const;

export type Language = keyof typeof NAMES;

/** Written from right to left. */
export const RTL: readonly Language[] = ['ar', 'he', 'ur', 'fa'];

/** What the rest of the world calls those for which we have codes of our own. */
export const TAGS: Partial<Record<Language, string>> = { zh: 'zh-Hant', cn: 'zh-Hans', tl: 'fil' };

const ALIASES = new Map<string, Language>([
  ['zh-cn', 'cn'],
  ['zh-sg', 'cn'],
  ['zh-my', 'cn'],
  ['zh-hans', 'cn'],
  ['fil', 'tl'],
  ['no', 'nb'],
  ['nn', 'nb'],
]);

/** The language of any tag, "pt-BR" or "zh_CN"; null for one that there is no dictionary for. */
export function norm(tag: unknown): Language | null {
  const [language = '', region] = String(tag).toLowerCase().replaceAll('_', '-').split('-');
  return ALIASES.get(`${language}-${region}`) ?? ALIASES.get(language) ?? (isLanguage(language) ? language : null);
}

function isLanguage(code: unknown): code is Language {
  return typeof code === 'string' && Object.hasOwn(NAMES, code);
}

interface Hints {
  /** From whoever made the page. */
  forced: unknown;
  /** All of the page's cookies. One of them holds what was chosen on the page. */
  cookie: string;
  userAgent: string;
  /** The account's language at the member site. */
  site: unknown;
  /** What the device prefers, best first. */
  device: readonly string[];
}

export function chooseLanguage({ forced, cookie, userAgent, site, device }: Hints): Language {
  if (isLanguage(forced)) return forced;
  const chosen = norm(/(?:^|;\s*)qvr_lang=([^;]*)/.exec(cookie)?.[1]);
  if (chosen) return chosen;
  // Search engines shall find the texts as they are written.
  if (/bot|crawl|spider|slurp/i.test(userAgent)) return 'ja';
  return norm(site) ?? device.map(norm).find((code) => code !== null) ?? (device.length ? 'en' : 'ja');
}
