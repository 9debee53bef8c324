import { expect, test } from 'vitest';
import { changesGifts, type GameWindow, isNewer, requestIn } from './messages.ts';

const page = () => ({ closed: false, postMessage() {} }) as unknown as Window;
const [voices, same, other, stranger] = [page(), page(), page(), page()];
const opened = (window: Window, game: string, origin: string): GameWindow => ({
  window,
  game,
  origin,
  onPc: false,
  giftList: null,
  wishes: new Set(),
});
const windows = [
  opened(voices, 'voices', 'https://voices'),
  opened(same, 'voices', 'https://voices'),
  opened(other, 'other', 'https://voices'),
];

test.each<[string, source: Window, origin: string, data: unknown, answered: string | null]>([
  ['the game', voices, 'https://voices', { type: 'qvr:ticket-request', game: 'voices' }, 'ticket'],
  ['its second window', same, 'https://voices', { type: 'qvr:gift-list-request', game: 'voices' }, 'gift list'],
  ['a page that the window went on to', voices, 'https://evil', { type: 'qvr:ticket-request', game: 'voices' }, null],
  ['a window of another game', other, 'https://voices', { type: 'qvr:ticket-request', game: 'voices' }, null],
  [
    'a window that wasn’t opened here',
    stranger,
    'https://voices',
    { type: 'qvr:ticket-request', game: 'voices' },
    null,
  ],
  ['a game that doesn’t say its name', voices, 'https://voices', { type: 'qvr:ticket-request' }, null],
  ['a game that says something else', voices, 'https://voices', { type: 'toString', game: 'voices' }, null],
  ['a game that says nothing', voices, 'https://voices', null, null],
])('%s is answered, or hears nothing', (_, source, origin, data, answered) => {
  const request = requestIn({ source, origin, data }, windows);
  expect(request?.wish ?? null).toBe(answered);
  if (request) expect(request.from.window).toBe(source);
});

test('a gift list goes to who wants it, and never over a newer one', () => {
  const game = { ...opened(voices, 'voices', ''), giftList: 4 };
  expect([3, 4, 5].map((asked) => isNewer(game, asked))).toEqual([false, false, true]);
  expect(isNewer({ ...game, giftList: null }, 5)).toBe(false);
});

test.each([
  ['/api/web/actions', true],
  ['/api/web/actions/7?setId=2', true],
  ['/api/web/sets/2/active', true],
  ['/api/web/sets/2/favorite', false],
  ['/api/web/games/voices/set/2/rules', true],
  ['/api/web/games/voices/ticket', false],
  ['/api/web/flags', false],
])('after a write to %s games are told anew: %s', (path, expected) => {
  expect(changesGifts(path)).toBe(expected);
});
