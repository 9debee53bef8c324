import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import express from 'express';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { leadHosts } from '../../../../practice/preload.ts';
import { fetchRooms, normalizeSlug } from './channel.ts';
import { appToken, reconcileFollowSubscriptions } from './official-api.ts';

const DAY_MS = 86_400_000;
const BROADCASTERS: Record<string, number> = { old: 1, new: 2, gone: 3 };
type Subscription = { id: string; event: string; broadcaster_user_id: number };

/** Kick, with the subscriptions of one app. */
const app = express();
const server = createServer(app);
let subscriptions: Subscription[] = [];
let deletes = true;
let tokens = 0;

beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  leadHosts({ 'kick.com': port, 'api.kick.com': port, 'id.kick.com': port });
  vi.stubEnv('KICK_CLIENT_ID', 'app');
  vi.stubEnv('KICK_CLIENT_SECRET', 'a&b');
});
beforeEach(() => {
  subscriptions = [
    { id: 'x 1', event: 'channel.followed', broadcaster_user_id: 1 },
    { id: 'x&3', event: 'channel.followed', broadcaster_user_id: 3 },
    { id: 'chat', event: 'chat.message.sent', broadcaster_user_id: 3 },
  ];
});
afterAll(() => {
  vi.unstubAllEnvs();
  server.closeAllConnections();
  server.close();
});

app.use(express.json(), express.urlencoded({ extended: false }));
app.get('/api/v2/channels/:slug', ({ params: { slug } }, response) => {
  const channel = { id: 4, user_id: 5, chatroom: { id: 6 } };
  if (slug === 'practice') response.json(channel);
  else if (slug === 'roomless') response.json({ ...channel, chatroom: null });
  else if (slug !== 'never') response.status(Number(slug)).end();
});
app.post('/oauth/token', ({ body }, response) => {
  expect(body).toEqual({ grant_type: 'client_credentials', client_id: 'app', client_secret: 'a&b' });
  response.json({ access_token: `token-${++tokens}`, expires_in: 60 * 86_400 });
});
app.use('/public/v1', (request, response, next) => {
  if (request.get('authorization') === `Bearer token-${tokens}`) next();
  else response.status(401).end();
});
app.get('/public/v1/channels', ({ query }, response) => {
  const id = BROADCASTERS[String(query.slug)];
  response.json({ data: id ? [{ broadcaster_user_id: id, slug: query.slug }] : [] });
});
app
  .route('/public/v1/events/subscriptions')
  .get((_request, response) => {
    response.json({ data: subscriptions });
  })
  .post(({ body: { broadcaster_user_id, events, method } }, response) => {
    expect({ events, method }).toEqual({ events: [{ name: 'channel.followed', version: 1 }], method: 'webhook' });
    subscriptions.push({ id: 'added', event: events[0].name, broadcaster_user_id });
    response.json({ data: [] });
  })
  .delete(({ query }, response) => {
    if (deletes) subscriptions = subscriptions.filter(({ id }) => ![query.id].flat().includes(id));
    response.status(deletes ? 204 : 500).end();
  });

test('the follow subscriptions become those of the wanted channels', async () => {
  const channels = ['https://kick.com/Old', '@new', 'new', 'vanished', 'not a name'];
  expect(await reconcileFollowSubscriptions(channels)).toEqual({ added: ['new'], removed: 1, kept: 1 });
  expect(subscriptions.map(({ id }) => id)).toEqual(['x 1', 'chat', 'added']);
  deletes = false;
  expect(await reconcileFollowSubscriptions(['old'])).toEqual({ added: [], removed: 0, kept: 1 });
});

test('a token serves until a day before its end', async () => {
  const now = Date.now() + 100 * DAY_MS;
  const token = await appToken(now);
  expect(await appToken(now + 59 * DAY_MS - 1)).toBe(token);
  expect(await appToken(now + 59 * DAY_MS)).not.toBe(token);
});

test('the rooms of a channel, or why there is no telling', async () => {
  const rooms = { channelId: 4, chatroomId: 6, broadcasterId: 5, slug: 'practice' };
  expect(await fetchRooms('https://www.kick.com/Practice/videos?a#b')).toEqual(rooms);
  const failures = {
    'no name': 'KICK_BAD_SLUG',
    403: 'KICK_BLOCKED',
    404: 'KICK_NOT_FOUND',
    500: 'KICK_HTTP_500',
    roomless: 'KICK_NO_ROOMS',
  };
  for (const [slug, code] of Object.entries(failures)) {
    await expect(fetchRooms(slug)).rejects.toMatchObject({ code });
  }
  await expect(fetchRooms('never', { timeoutMs: 50 })).rejects.toMatchObject({ code: 'KICK_FETCH_FAILED' });
});

test.each([
  ['@Name_1', 'name_1'],
  ['HTTPS://Kick.com/Streamer-X?a=1#b', 'streamer-x'],
  ['www.kick.com/abc/videos', 'abc'],
  ['https://example.com/abc', ''],
  ['a b', ''],
  ['a'.repeat(41), ''],
  [' ', ''],
  [undefined, ''],
])('%j is the channel %j', (typed, slug) => {
  expect(normalizeSlug(typed)).toBe(slug);
});
