import { textOf } from '../../../../../rules/text.ts';
import { asList, asRecord, isRecord } from '../../../../../rules/values.ts';

export interface NewsItem {
  /** "YYYY-MM-DD" */
  date: string;
  kind: string;
  /** The version that brought it. Empty when none did. */
  ver: string;
  title: string;
  body: string;
  /** In other languages, by their codes. */
  translations: Readonly<Record<string, unknown>>;
}

/** What the site's file has in it, newest first. */
export function readNews(items: unknown): NewsItem[] {
  return asList(items)
    .filter(isRecord)
    .map(({ date, kind, ver, title, body, ...translations }) => ({
      date: textOf(date ?? ''),
      kind: textOf(kind ?? ''),
      ver: textOf(ver ?? ''),
      title: textOf(title ?? ''),
      body: textOf(body ?? ''),
      translations,
    }));
}

/** What is there in the reader's language alone, so that none stands among the others in Japanese. */
export function newsLocal(items: readonly NewsItem[], language: string): readonly NewsItem[] {
  if (language === 'ja') return items;
  const inLanguage = (code: string) =>
    items.flatMap((item) => {
      const { title, body } = asRecord(item.translations[code]);
      return title ? { ...item, title: textOf(title), body: textOf(body ?? '') } : [];
    });
  const own = inLanguage(language);
  const readable = own.length > 0 ? own : inLanguage('en');
  return readable.length > 0 ? readable : items;
}

/** Under a heading for each day. */
export function newsByDay(items: readonly NewsItem[]): { date: string; items: NewsItem[] }[] {
  const days: { date: string; items: NewsItem[] }[] = [];
  for (const item of items) {
    const last = days.at(-1);
    if (last?.date === item.date) last.items.push(item);
    else days.push({ date: item.date, items: [item] });
  }
  return days;
}
