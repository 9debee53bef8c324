import { expect, test } from 'vitest';
import { chatRow, dayLabel, inOrder, siteRow, splitLinks, timeLabel, twText } from './conversation.ts';

const at = '2026-07-01T15:30:05Z';
const own = (text: string) => chatRow({ id: 1, from: 'you', text, at }, 0);

test.each([
  ['bug', '', 'ab-1', '（配信のログと設定を送りました）'],
  ['req', '色を選びたい', '', '色を選びたい'],
  ['', '音が出ない', 'x.2', '音が出ない'],
  ['', '【質問】\n料金は？', '', '【質問】\n料金は？'],
] as const)('a message is read as it was written: %s %s %s', (tag, text, reportId, body) => {
  expect(own(twText(tag, text, reportId))).toMatchObject({
    tag,
    reportId,
    body,
    read: true,
    at: '2026-07-02 00:30:05',
  });
});

test('the operators’ words stay as they are, and are read up to the mark', () => {
  const answer = (id: number) => chatRow({ id, from: 'staff', text: '【リクエスト】\nはい', at: '' }, 4);
  expect(answer(4)).toMatchObject({ body: '【リクエスト】\nはい', tag: '', read: true, isOwn: false, at: '' });
  expect(answer(5).read).toBe(false);
});

test('both halves stand in the order of their times, the site’s first in the same second', () => {
  const message = { sender: 'member', kind: '', body: '', read: true, at: '2026-07-02 00:30:05' };
  const site = siteRow({ ...message, id: 9, ref: 'bug:ab-1' });
  expect(site).toMatchObject({ tag: 'bug', reportId: 'ab-1' });
  const unreadable = chatRow({ id: 2, from: 'staff', text: '', at: '?' }, 0);
  expect(inOrder([site, own('a'), unreadable]).map(({ key }) => key)).toEqual(['t2', 'i9', 't1']);
});

test.each([
  ['見て https://a.example/b?c=1をどうぞ', ['https://a.example/b?c=1']],
  ['(https://a.example/x).', ['https://a.example/x']],
  ['http://a.example と "https://b.example"', ['https://b.example']],
])('%s', (text, links) => {
  const pieces = splitLinks(text);
  expect(pieces.filter((_piece, index) => index % 2)).toEqual(links);
  expect(pieces.join('')).toBe(text);
});

test.each([
  ['2026-07-02 09:05:00', '今日', '9:05'],
  ['2026-01-30 23:59:00', '1月30日', '23:59'],
  ['2025-07-02 00:00:00', '2025年7月2日', '0:00'],
  ['', '', ''],
])('%s', (time, day, hour) => {
  expect(dayLabel(time, new Date(2026, 6, 2, 12))).toBe(day);
  expect(timeLabel(time)).toBe(hour);
});
