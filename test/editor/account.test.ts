/** The streamer's names, between the page, this machine and the member site. */
import { join } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type PracticeSite, startPracticeSite } from '../../practice/site.ts';
import { fetch } from '../fetch.ts';
import { cleanUp, startTestServer, type TestServer } from '../server.ts';

let site: PracticeSite;
let server: TestServer;
let database: Database;
beforeAll(async () => {
  site = await startPracticeSite({ token: 'test-token' });
  await startServer();
  database = new BetterSqlite3(join(server.userData, 'data.db'));
});
async function startServer(userData?: string) {
  server = await startTestServer({ ...(userData && { userData }), env: { QVR_SITE_URL: site.url } });
}
afterAll(async () => {
  database.close();
  await cleanUp();
  await site.close();
});

async function ask(path: string, body?: object) {
  const answer = await fetch(`${server.url}/api/${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json' },
    ...(body && { body: JSON.stringify(body) }),
  });
  return { status: answer.status, data: await answer.json() };
}

/** What the next connect and the next command go by. */
const stored = () =>
  database.prepare('SELECT tiktok_id, minecraft_username, kick_chatroom_id, twitch_channel FROM users').get();

test('a saved name is at the member site and here when it is answered', async () => {
  expect((await ask('web/profile')).data).toMatchObject({ tiktokId: '', kickReady: false });
  const names = { tiktokId: '@Practice', minecraftUsername: ' Steve ', kickChannel: 'https://kick.com/Practice' };
  const kick = { ok: true, slug: 'practice' };
  expect((await ask('web/profile', names)).data).toEqual({ ok: true, success: true, kick });
  expect((await ask('web/profile', { twitchChannel: '#Practice' })).data).toEqual({ ok: true, success: true });
  expect(stored()).toEqual({
    tiktok_id: 'practice',
    minecraft_username: 'Steve',
    kick_chatroom_id: 8765,
    twitch_channel: 'practice',
  });
  // Nobody knows whose short address it is.
  expect(await ask('web/profile', { tiktokId: 'https://vt.tiktok.com/ZSabc/' })).toEqual({
    status: 400,
    data: { error: 'no name', message: expect.stringMatching(/^TikTok ID を入れてください/) },
  });
  expect((await ask('live/youtube/config', { channelId: 'https://youtu.be/dQw4w9WgXcQ' })).data).toMatchObject({
    message: expect.stringContaining('配信のURLは使えません'),
  });
  expect((await ask('live/youtube/config', { channelId: '@れんしゅう' })).data).toMatchObject({ ok: true });
  expect((await ask('web/profile')).data).toMatchObject({
    tiktokId: 'practice',
    minecraftUsername: 'Steve',
    youtubeChannelId: '@れんしゅう',
    kickChannel: 'practice',
    kickReady: true,
    twitchChannel: 'practice',
  });
});

test('with the site away all names are known, and a new one holds here and is not called saved', async () => {
  site.answer('/api/web/profile', { status: 503 });
  const { data: names } = await ask('web/profile');
  expect(names).toMatchObject({ tiktokId: 'practice', youtubeChannelId: '@れんしゅう', kickReady: true });
  // A filter's page is no word of the site's.
  site.answer('POST /api/web/profile', { status: 403, html: '<h1>Blocked</h1>' });
  const changed = { tiktokId: 'mika', twitchChannel: 'https://twitch.tv/Mika', kickChannel: 'practice' };
  expect(await ask('web/profile', changed)).toEqual({
    status: 403,
    data: { error: 'relay failed', message: expect.stringMatching(/^この端末には保存しましたが/) },
  });
  // Without its rooms the name would lead nowhere.
  expect((await ask('web/profile', { kickChannel: 'mika' })).data).toMatchObject({
    message: expect.stringMatching(/^Kick のチャンネル名を保存できませんでした/),
  });
  const kept = { tiktokId: 'mika', twitchChannel: 'mika' };
  expect((await ask('web/profile')).data).toMatchObject({
    ...kept,
    kickChannel: 'practice',
    minecraftUsername: 'Steve',
  });
  // Other names that have changed at the site arrive all the same.
  site.answer('/api/web/profile', null);
  site.answer('POST /api/web/profile', { status: 503 });
  site.data.saveAccount('profile', { ...site.data.account('profile'), minecraftUsername: 'Alex' });
  expect((await ask('web/profile')).data).toMatchObject({ ...kept, minecraftUsername: 'Alex' });
  // The next run of the program tells the site by itself.
  await server.stop();
  site.answer('POST /api/web/profile', null);
  await startServer(server.userData);
  await vi.waitFor(() => expect(site.data.account('profile')).toMatchObject(kept), 10_000);
  expect((await ask('web/profile')).data).toMatchObject({ ...kept, minecraftUsername: 'Alex' });
});

test.each([
  ['with its status', { status: 409, json: { message: 'taken' } }, 409],
  ['in its answer', { status: 200, json: { ok: false, message: 'taken' } }, 200],
])('a name that the site refuses %s holds nowhere, and holds up no other', async (_, refusal, status) => {
  await ask('web/profile', { tiktokId: 'first' });
  site.answer('POST /api/web/profile', refusal);
  expect(await ask('web/profile', { tiktokId: 'second' })).toMatchObject({ status, data: { message: 'taken' } });
  site.answer('POST /api/web/profile', null);
  await ask('web/profile', { minecraftUsername: 'Steve' });
  expect((await ask('web/profile')).data).toMatchObject({ tiktokId: 'first', minecraftUsername: 'Steve' });
  expect(site.data.account('profile')).toMatchObject({ tiktokId: 'first', minecraftUsername: 'Steve' });
  expect(stored()).toMatchObject({ tiktok_id: 'first' });
});

test('an answer of the site that is older than a save takes nothing back', async () => {
  await ask('web/profile', { tiktokId: 'practice' });
  const { promise: arrives, resolve: arrive } = Promise.withResolvers<void>();
  site.answer('GET /api/web/profile', { arrives });
  site.data.saveAccount('profile', { ...site.data.account('profile'), minecraftUsername: 'Alex' });
  const before = site.requests.length;
  const late = ask('web/profile');
  await vi.waitFor(() => expect(site.requests.slice(before).map(({ path }) => path)).toContain('/api/web/profile'));
  await ask('web/profile', { minecraftUsername: 'Herobrine' });
  arrive();
  expect((await late).data).toMatchObject({ minecraftUsername: 'Herobrine' });
  expect(stored()).toMatchObject({ minecraft_username: 'Herobrine' });
});
