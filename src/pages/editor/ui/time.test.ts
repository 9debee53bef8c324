import { expect, test, vi } from 'vitest';
import { fillPhrase } from '../../../rules/phrases.ts';
import { shortDate, timeText } from './time.ts';

const DAY = '{num}月{num2}日';
const DATE = '{num}年{num2}月{num3}日';

test.each([
  ['a Japanese page', {}, '12/5', '2026/12/5 08:07'],
  ['a German page', { [DAY]: '{num2}.{num}.', [DATE]: '{num3}.{num2}.{num}' }, '5.12.', '5.12.2026 08:07'],
  ['a Korean page', { [DAY]: '{num}월 {num2}일', [DATE]: '{num}년 {num2}월 {num3}일' }, '12/5', '2026/12/5 08:07'],
])('on %s a date stands in the order of its language', (_, table: Record<string, string>, day, time) => {
  vi.stubGlobal('QVR_I18N', { t: (text: string, values: object) => fillPhrase(table[text] ?? text, { ...values }) });
  expect([shortDate(12, 5), timeText('2026-12-05T08:07:00'), timeText('soon')]).toEqual([day, time, 'soon']);
});
