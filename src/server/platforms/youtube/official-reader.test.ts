import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { leadHosts } from '../../../../practice/preload.ts';
import { shortenPauses } from '../../../../test/short-pauses.ts';
import type { LiveEvent, ReaderHandle } from '../live-reader.ts';
import type { YouTubeGiftCatalog } from './gifts/gift-catalog.ts';
import { readerOf } from './index.ts';

const CHANNEL = 'UCabcdefghij_-0123456789';
const items = (...list: object[]) => ({ items: list, nextPageToken: 'next', pollingIntervalMillis: 1500 });
const refusal = (reason: string) => ({ error: { message: `${reason}!`, errors: [{ reason }] } });
const chatOf = (activeLiveChatId: string) => ({ items: [{ liveStreamingDetails: { activeLiveChatId } }] });
const authorDetails = { channelId: 'UC-mika', displayName: 'ミカ' };

/** How the Data API answers, by resource: the first answer first, and the last one from then on. */
let answers: Record<string, [status: number, body: object | string][]>;
let asked: URL[];
const server = createServer((request, response) => {
  const url = new URL(request.url ?? '', 'https://api');
  asked.push(url);
  const list = answers[url.pathname.replace('/youtube/v3/', '')] ?? [];
  const [status, body] = (list.length > 1 ? list.shift() : list[0]) ?? [404, ''];
  response.writeHead(status).end(typeof body === 'string' ? body : JSON.stringify(body));
});
beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  leadHosts({ 'www.googleapis.com': (server.address() as AddressInfo).port });
});
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

let reader: ReaderHandle;
let pauses: number[];
let events: LiveEvent[];
const callbacks = {
  onEvent: (event: LiveEvent) => events.push(event),
  onHeard: vi.fn(),
  onReopened: vi.fn(),
  onStreamEnd: vi.fn(),
  onDisconnected: vi.fn(),
  onError: vi.fn(),
};
const create = (target: string, options = {}) => {
  const gifts = {} as YouTubeGiftCatalog;
  reader = readerOf('official').create(target, { gifts, apiKey: 'my-key', ...options }, callbacks);
  return reader;
};

/** On a busy machine it takes longer than usual. */
const soon = (check: () => void) => vi.waitFor(check, 10_000);

beforeEach(() => {
  vi.clearAllMocks();
  vi.spyOn(console, 'log').mockReturnValue();
  pauses = shortenPauses('poll');
  events = [];
  asked = [];
  answers = {
    search: [[200, { items: [{ id: { videoId: 'abcdefghijk' } }] }]],
    videos: [[200, chatOf('chat-1')]],
    'liveChat/messages': [[200, items()]],
  };
});
afterEach(() => {
  reader.disconnect();
  vi.restoreAllMocks();
});

test('what comes after the first answer counts once, and the end of the chat is the end', async () => {
  const gift = {
    id: '1',
    authorDetails,
    snippet: { type: 'giftEvent', giftDetails: { comboCount: 3, jewelsAmount: 10, giftName: 'Heart' } },
  };
  const superChatDetails = { amountMicros: '5000000', currency: 'USD', amountDisplayString: '$5.00' };
  const chat = { id: '2', authorDetails, snippet: { type: 'superChatEvent', superChatDetails } };
  const others = [{ id: '3', snippet: { type: 'memberMilestoneChatEvent' } }, {}, null as never];
  answers['liveChat/messages'] = [
    [500, 'no JSON'],
    [200, items({ id: '0', snippet: { type: 'textMessageEvent' } })],
    [200, items(gift, ...others)],
    [200, '{"items":[{"id'],
    [200, { items: [gift, chat], pollingIntervalMillis: 8000 }],
    [200, items(gift, chat)],
    [403, refusal('liveChatEnded')],
  ];
  await create(CHANNEL, { pollInterval: 'fast' }).connect();
  await soon(() => expect(callbacks.onStreamEnd).toHaveBeenCalledOnce());

  const who = { id: 'UC-mika', handle: 'ミカ', nickname: 'ミカ', avatarUrl: '' };
  expect(events).toMatchObject([
    { kind: 'gift', who, count: 3, giftDiamond: 10, coins: 30, giftName: 'Heart' },
    { kind: 'gift', who, count: 1, coins: 750, giftName: 'スーパーチャット', amountNote: '$5.00 → 約750円' },
  ]);
  expect(callbacks.onError.mock.calls).toEqual([
    [expect.objectContaining({ message: 'HTTP 500' })],
    [expect.any(SyntaxError)],
  ]);
  expect(pauses).toEqual([2000, 2000, 2000, 2000, 8000, 2000]);
  expect(asked.map(({ searchParams }) => searchParams.get('pageToken'))).toEqual([
    ...[null, null, null, null],
    ...['next', 'next', 'next', null, 'next'],
  ]);
});

test('a used-up quota ends the line, and says that trying again is no use', async () => {
  answers['liveChat/messages'] = [[403, refusal('quotaExceeded')]];
  await create(CHANNEL).connect();
  expect(callbacks.onError).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ noRetry: true }));
  expect(callbacks.onDisconnected).toHaveBeenCalledOnce();
  expect(pauses).toEqual([]);
});

test('what keeps it from the chat has a name, and a known video saves the dear search', async () => {
  await expect(create('@mika').connect()).rejects.toMatchObject({ code: 'YT_NEED_UC' });
  expect(asked).toEqual([]);
  await create('@mika', { videoIdHint: 'known-video' }).connect();
  expect(reader.getVideoId()).toBe('known-video');
  expect(asked.map(({ pathname }) => pathname)).not.toContain('/youtube/v3/search');
  reader.disconnect();

  answers.videos = [[200, { items: [] }]];
  await expect(create(CHANNEL, { videoIdHint: 'known-video' }).connect()).rejects.toMatchObject({ code: 'NO_CHAT' });
  answers.search = [[200, {}]];
  await expect(create(CHANNEL).connect()).rejects.toMatchObject({ code: 'NO_LIVE' });
  answers.search = [[400, refusal('keyInvalid')]];
  await expect(create(CHANNEL).connect()).rejects.toMatchObject({ message: 'keyInvalid!', status: 400 });
});
