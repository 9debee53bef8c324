import { expect, test } from 'vitest';
import { newsAgo, newsDateLabel } from './news-dates.ts';
import { newsByDay, newsLocal, readNews } from './news-list.ts';

test.each([
  ['ja', '2026/11/22 (日)'],
  ['en', '2026/11/22 (Sun)'],
  ['de', '22.11.2026 (So)'],
  ['es', '22/11/2026 (dom)'],
  ['cn', '2026/11/22（日）'],
])('a day has the form of the language %s', (language, label) => {
  expect(newsDateLabel('2026-11-22', language)).toBe(label);
});

test.each([
  ['2027-01-02', '今日'],
  ['2026-12-31', '今日'],
  ['2026-12-30', '昨日'],
  ['2026-12-01', '30日前'],
  ['2026-11-30', '1ヶ月前'],
  ['2026-01-01', '12ヶ月前'],
  ['2025-12-31', '1年前'],
  ['春', ''],
])('%s is "%s" for a late evening', (day, ago) => {
  expect(newsAgo(day, new Date(2026, 11, 31, 23, 59))).toBe(ago);
});

test('a reader gets the news in one language: the own one, else English, else Japanese', () => {
  const items = readNews([
    { date: '2026-12-02', title: '新', en: { title: 'New' }, fr: { title: '' } },
    { date: '2026-12-02', title: '次', en: { title: 'Next', body: 'More' }, ko: { title: '다음' } },
    'broken',
    { date: '2026-12-01', title: '旧' },
  ]);
  const titles = (language: string, from = items) => newsLocal(from, language).map(({ title }) => title);
  expect(titles('ja')).toEqual(['新', '次', '旧']);
  expect([titles('ko'), titles('fr')]).toEqual([['다음'], ['New', 'Next']]);
  expect(titles('en', items.slice(2))).toEqual(['旧']);
  expect(newsByDay(items).map((day) => day.items.length)).toEqual([2, 1]);
});
