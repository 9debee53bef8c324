/** The routes of the earlier pages on the real application, with its login and its database. */
import { once } from 'node:events';
import { readdirSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { temporaryDatabase } from '../../../test/database.ts';
import { fetch } from '../../../test/fetch.ts';
import { cleanUp, testFolder } from '../../../test/server.ts';
import type { MyScreen, OverlayProfile, Rankings } from '../../rules/records.ts';
import { readConfig } from '../config.ts';
import { answerFailures, createApplication } from '../http/application.ts';
import { createGate } from '../http/gate.ts';
import { createSession } from '../http/session.ts';
import type { Services } from '../services.ts';
import { mountBackgrounds } from './backgrounds.ts';
import { mountEarlierRoutes } from './earlier-routes.ts';

afterEach(cleanUp);

/** What the tests read of the routes' answers. */
interface Answer {
  activeProfileId: number | null;
  profile: OverlayProfile;
  rankings: Rankings;
  screen: MyScreen;
}

async function start({ hasAccount = true, token = 'token' } = {}) {
  const { db } = temporaryDatabase();
  const account = hasAccount ? db.createStreamerAccount('me', '') : null;
  if (account !== null) db.addUser('me', account);
  const relayNotify = vi.fn();
  const services = {
    config: readConfig({ USER_DATA: testFolder(), AUTH_TOKEN: token, AUTH_EMAIL: 'me@example.com' }),
    account: { LOCAL_STREAMER_ID: account, findAccount: () => account },
    connectionManager: { playOpenSet: vi.fn() },
    db,
    images: { getMergedImageManifest: async () => ({ v: 1, images: [] }) },
    log: { error: vi.fn(), warn: vi.fn() },
    overlayPush: { relayNotify },
    relay: { getStatus: () => ({ enabled: true, overlayToken: null, connected: false, viewUrl: null }) },
    serverFolders: { listPluginSetKeys: () => ['race'] },
  } as unknown as Services;
  services.gate = createGate(services);
  const app = createApplication(services, createSession(services));
  mountEarlierRoutes(app, services);
  mountBackgrounds(app, services);
  app.use(answerFailures(services));
  const server = app.listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  Object.assign(services.config, { HTTP_PORT: port });

  /** "PUT overlay/my-screen" with its body; gives status and answer. */
  async function ask(what: string, body?: object): Promise<[status: number, answer: Answer]> {
    const [method = '', path] = what.split(' ');
    const json = { headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) };
    const answer = await fetch(`http://127.0.0.1:${port}/api/${path}`, { method, ...(body && json) });
    const isJson = answer.headers.get('content-type')?.includes('json');
    return [answer.status, (isJson ? await answer.json() : null) as Answer];
  }
  return { db, services, port, relayNotify, ask };
}

const NO_SET = [404, { error: 'セットが見つかりません' }];
const NO_LOOK = [404, { error: 'プロファイルが見つかりません' }];
const NO_SLOT = [400, { error: '枠の指定が不正です' }];
const DONE = [200, { success: true }];

test('a set has up to five looks: they are made, changed in part, shown and deleted', async () => {
  const { db, ask, relayNotify } = await start();
  const set = db.createActionSet(null, '夜');
  const [first, second, third] = db.getOverlayProfiles(set).map(({ id }) => id);
  const list = async () => (await ask(`GET overlay/profiles?setId=${set}`))[1];
  expect(await list()).toMatchObject({ profiles: { length: 5 }, limit: 5, defaults: {}, activeProfileId: first });

  expect(await ask('POST overlay/profiles', { setId: set, name: 'x' })).toEqual([
    400,
    { error: 'オーバーレイプロファイルは最大5個までです', code: 'LIMIT_PROFILE' },
  ]);
  expect(relayNotify).not.toHaveBeenCalled();
  // Another look than the shown one: the shown one stays. The shown one: the first that is left follows it.
  expect(await ask(`DELETE overlay/profiles/${third}`)).toEqual(DONE);
  expect((await list()).activeProfileId).toBe(first);
  expect(await ask(`DELETE overlay/profiles/${first}`)).toEqual(DONE);
  expect((await list()).activeProfileId).toBe(second);

  const [, { profile }] = await ask('POST overlay/profiles', { setId: set, name: ' ', settings: { itemsPerRow: 3 } });
  expect(profile).toMatchObject({ setId: set, name: '新しいプロファイル', settings: { itemsPerRow: 3 } });
  expect((await list()).activeProfileId).toBe(second);
  expect(await ask('POST overlay/active-profile', { profileId: profile.id })).toEqual(DONE);
  expect((await list()).activeProfileId).toBe(profile.id);

  const { itemsPerRow } = db.DEFAULT_OVERLAY_SETTINGS;
  const changes: [sent: object, name: string, itemsPerRow: unknown][] = [
    [{ name: ` ${'あ'.repeat(70)}` }, 'あ'.repeat(60), 3],
    [{ name: '  ', settings: { itemsPerRow: 5 } }, 'あ'.repeat(60), 5],
    [{ name: '昼', settings: null }, '昼', 5],
    [{ settings: [] }, '昼', 5],
    [{ settings: { bgEnabled: true } }, '昼', itemsPerRow],
  ];
  for (const [sent, name, perRow] of changes) {
    const [status, answer] = await ask(`PUT overlay/profiles/${profile.id}`, sent);
    expect([status, answer.profile.name, answer.profile.settings.itemsPerRow]).toEqual([200, name, perRow]);
    expect(answer.profile).toEqual(db.getOverlayProfileById(profile.id));
  }
  expect(relayNotify).toHaveBeenCalledTimes(4 + changes.length);

  for (const { id } of db.getOverlayProfiles(set)) await ask(`DELETE overlay/profiles/${id}`);
  expect(await list()).toMatchObject({ profiles: [], activeProfileId: null });
});

test('what is gone or was never there is refused, and nobody hears of a change', async () => {
  const { db, ask, relayNotify } = await start();
  const set = db.createActionSet(null, '夜');
  const [look] = db.getOverlayProfiles(set);
  db.deleteActionSet(set);
  for (const setId of [set, 99, 'x', 1.5, null]) {
    expect(await ask(`GET overlay/profiles?setId=${setId}`)).toEqual(NO_SET);
    expect(await ask('POST overlay/profiles', { setId })).toEqual(NO_SET);
    expect(await ask('POST overlay/active-set', { setId })).toEqual(NO_SET);
  }
  for (const id of [look?.id, 99, 'x']) {
    expect(await ask(`PUT overlay/profiles/${id}`, { name: 'x' })).toEqual(NO_LOOK);
    expect(await ask(`DELETE overlay/profiles/${id}`)).toEqual(NO_LOOK);
    expect(await ask('POST overlay/active-profile', { profileId: id })).toEqual(NO_LOOK);
  }
  for (const slot of [-1, 5, 1.5, 'x', null, undefined]) {
    expect(await ask('PUT overlay/my-screen', { slot, items: [] })).toEqual(NO_SLOT);
    expect(await ask('PUT overlay/my-screen-active', { slot })).toEqual(NO_SLOT);
  }
  expect(relayNotify).not.toHaveBeenCalled();
});

test("a change of one ranking or screen leaves the account's other looks as they are", async () => {
  const { db, services, ask, relayNotify } = await start();
  const looks = () => db.getAccountOverlaySettings(services.account.LOCAL_STREAMER_ID);
  const gift = { kind: 'gift', x: 10, y: 0, w: 50, h: 20, z: 1, hidden: false, locked: false };

  await ask('PUT overlay/account-rankings', { metric: 'like', settings: { rankCount: 3 } });
  await ask('PUT overlay/account-rankings', { metric: 'coins', settings: { rankCount: 4 } });
  const screen = { aspect: '16:9', items: [gift] };
  expect(await ask('PUT overlay/my-screen', { slot: 2, ...screen })).toEqual([200, { success: true, slot: 2, screen }]);
  expect(await ask('PUT overlay/my-screen-active', { slot: 2 })).toEqual([200, { success: true, myScreenActive: 2 }]);
  const emptied = await ask('PUT overlay/my-screen', { slot: 4, aspect: '16:9', items: 'x' });
  expect(emptied[1].screen).toEqual({ aspect: '16:9', items: [] });
  // Without settings the ranking keeps its look.
  const [, { rankings }] = await ask('PUT overlay/account-rankings', { metric: 'like', settings: null });

  expect([rankings.gift.rankCount, rankings.like.rankCount, rankings.comment.rankCount]).toEqual([4, 3, 6]);
  expect(looks()).toMatchObject({ rankings, myScreenActive: 2 });
  expect(looks().myScreens.map(({ items }) => items.length)).toEqual([0, 0, 1, 0, 0]);
  expect(relayNotify).toHaveBeenCalledTimes(6);
});

test('the pages read the account, the plugin sets and the relay, and choose the set that overlays show', async () => {
  const { db, services, ask } = await start();
  const set = db.createActionSet(null, '夜');
  expect(await ask('POST overlay/active-set', { setId: set })).toEqual(DONE);
  expect(db.getSetting('overlay_active_set_id')).toBe(String(set));
  expect(services.connectionManager.playOpenSet).toHaveBeenCalled();
  db.updateStreamerProfile(services.account.LOCAL_STREAMER_ID ?? 0, 'plume', null);
  const profile = { tiktokId: 'plume', minecraftUsername: '', avatarUrl: '', email: 'me@example.com' };
  expect(await ask('GET streamer/profile')).toEqual([200, profile]);
  const entry = { description: '', actions: [] };
  expect(await ask('GET plugin-sets')).toEqual([
    200,
    [
      { ...entry, serverKey: null, name: '共通' },
      { ...entry, serverKey: 'race', name: 'race' },
    ],
  ]);
  expect(await ask('GET overlay/relay-status')).toEqual([200, services.relay.getStatus()]);
  expect(await ask('GET images/manifest')).toEqual([404, { error: 'manifest not found' }]);
  const manifest = { v: 1 as const, images: [{ key: 'a', group: 'common', file: 'a.png', label: 'a', url: '/a.png' }] };
  services.images.getMergedImageManifest = async () => manifest;
  expect(await ask('GET images/manifest')).toEqual([200, manifest]);
});

test('a new background takes the place of the old one only when it is whole, and never that of another look', async () => {
  const { db, services, port, ask } = await start();
  const [look, copy] = db.getOverlayProfiles(db.createActionSet(null, '夜')) as [OverlayProfile, OverlayProfile];
  const address = `http://127.0.0.1:${port}`;
  const folder = join(services.config.USER_DATA, 'backgrounds');
  const send = async (type: string, size: number, id: unknown = look.id) => {
    const form = new FormData();
    form.set('file', new File([new Uint8Array(size)], '背景', { type }));
    const answer = await fetch(`${address}/api/overlay/background?profileId=${id}`, { method: 'POST', body: form });
    return [answer.status, await answer.json()] as [number, { url: string; error: string }];
  };
  const MB = 1024 * 1024;
  // That of look 10 begins like that of look 1.
  const neighbour = `bg_${look.id}0_1.png`;
  writeFileSync(join(folder, neighbour), '');

  const [status, { url, ...first }] = await send('video/webm', 11 * MB);
  expect([status, first]).toEqual([200, { success: true, type: 'video' }]);
  expect(url).toMatch(new RegExp(`^/overlay-bg/bg_${look.id}_\\d+\\.webm$`));
  expect((await (await fetch(address + url)).arrayBuffer()).byteLength).toBe(11 * MB);

  const kept = readdirSync(folder);
  const cutOff = request(`${address}/api/overlay/background?profileId=${look.id}`, {
    method: 'POST',
    headers: { 'content-type': 'multipart/form-data; boundary=b', 'content-length': 9999 },
  });
  const file = 'content-disposition: form-data; name="file"; filename="a"\r\ncontent-type: image/png';
  cutOff.write(`--b\r\n${file}\r\n\r\nhalf`, () => cutOff.destroy());
  await once(cutOff, 'error');
  const wrongKind = '対応していない形式です（png/jpg/webp/mp4/webm）';
  const refused: [type: string, size: number, id: unknown, status: number, error: string][] = [
    ['image/gif', 9, look.id, 400, wrongKind],
    ['image/png', 0, look.id, 400, wrongKind],
    ['image/png', 10 * MB + 1, look.id, 400, '画像は最大10MBです'],
    ['video/mp4', 51 * MB, look.id, 400, 'ファイルが大きすぎます（最大50MB）'],
    ['image/png', 9, 99, 404, 'プロファイルが見つかりません'],
    ['image/png', 9, '../1', 404, 'プロファイルが見つかりません'],
  ];
  for (const [type, size, id, status, error] of refused)
    expect(await send(type, size, id)).toEqual([status, { error }]);
  expect(readdirSync(folder)).toEqual(kept);

  // A copied look shows the same file.
  db.updateOverlayProfile(copy.id, copy.setId, copy.name, { bgUrl: url });
  const second = (await send('image/png', 9))[1].url;
  const third = (await send('image/jpeg', 9))[1].url;
  const names = (...urls: string[]) => [neighbour, ...urls.map((one) => one.replace('/overlay-bg/', ''))].sort();
  expect(second).not.toBe(third);
  expect(readdirSync(folder).sort()).toEqual(names(url, third));
  // Whoever is cut off before the look names the new file still has the old one.
  db.updateOverlayProfile(look.id, look.setId, look.name, { bgUrl: third });
  const fourth = (await send('image/png', 9))[1].url;
  expect(readdirSync(folder).sort()).toEqual(names(url, third, fourth));
  expect(await ask(`DELETE overlay/background?profileId=${look.id}`)).toEqual(DONE);
  expect(await ask('DELETE overlay/background?profileId=99')).toEqual(NO_LOOK);
  expect(readdirSync(folder).sort()).toEqual(names(url));
});

test('without the account nothing is stored for it, and without a login nothing is told', async () => {
  const { db, ask } = await start({ hasAccount: false });
  const unsettled = [409, { error: 'アカウントが未確定のため保存できません' }];
  expect(await ask('PUT overlay/account-rankings', { settings: {} })).toEqual(unsettled);
  expect(await ask('PUT overlay/my-screen', { slot: 0 })).toEqual(unsettled);
  expect(await ask('PUT overlay/my-screen-active', { slot: 0 })).toEqual(unsettled);
  const nobody = { error: 'ユーザーが見つかりません' };
  expect(await ask('GET streamer/profile')).toEqual([404, nobody]);
  expect(await ask('POST overlay/active-set', { setId: db.createActionSet(null, '夜') })).toEqual([401, nobody]);

  const signedOut = await start({ token: '' });
  const routes = [
    ...['GET overlay/profiles', 'POST overlay/profiles', 'PUT overlay/profiles/1', 'DELETE overlay/profiles/1'],
    ...['POST overlay/active-profile', 'POST overlay/active-set', 'PUT overlay/account-rankings'],
    ...['PUT overlay/my-screen', 'PUT overlay/my-screen-active', 'GET overlay/relay-status'],
    ...['POST overlay/background', 'DELETE overlay/background', 'GET images/manifest'],
    ...['GET streamer/profile', 'GET plugin-sets'],
  ];
  for (const route of routes) expect([route, ...(await signedOut.ask(route))]).toEqual([route, 401, null]);
});

test('a save that a full disk refuses says what to do', async () => {
  const { db, ask } = await start();
  db.setAccountOverlaySettings = () => {
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  };
  const message = 'ディスクに空きがありません。不要なファイルを消してください';
  expect(await ask('PUT overlay/account-rankings', {})).toEqual([500, { error: 'internal error', message }]);
});
