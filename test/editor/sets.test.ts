/** The list of sets and its buttons, over the whole road: page, server process, member site, database. */
import { once } from 'node:events';
import { request } from 'node:http';
import { afterEach, expect, test, vi } from 'vitest';
import type { Answer } from '../../practice/answers.ts';
import type { WebAction } from '../../src/rules/editor/rules.ts';
import type { WebSet } from '../../src/rules/editor/sets.ts';
import { fetch } from '../fetch.ts';
import { startTestServer } from '../server.ts';
import { useWebApi } from './web-api.ts';

/** Each answer has some of it. */
type Said = {
  sets: WebSet[];
  set: WebSet;
  localSetId: number;
  actions: WebAction[];
  created: { aid: number }[];
};
const api = useWebApi<Said>();
const { ask, useSite } = api;
afterEach(() => useSite(true));

async function listed(): Promise<WebSet[]> {
  return (await ask('GET', 'sets')).data.sets;
}

/** What the next gift would find. */
function setsHere(): string[] {
  return api.database.prepare<[], string>('SELECT name FROM sets WHERE deleted_at IS NULL').pluck().all().sort();
}

test.each([
  ['the member site', true],
  ['the program alone', false],
])('each button of the list has done its work when it is answered by %s', async (_, isOn) => {
  useSite(isOn);
  const [first] = await listed();
  expect(first).toMatchObject({ name: 'はじめてのマイクラ耐久（5勝で終われる）', favorite: true, actionCount: 14 });
  expect(first?.icons).toHaveLength(6);
  expect(first?.icons?.[0]).toEqual({
    type: 'gift',
    name: '焼き鳥の差し入れ',
    giftName: 'Rose',
    giftId: expect.anything(),
  });

  const made = await ask('POST', 'sets', { name: `新${'い'.repeat(200)}` });
  const { id, name } = made.data.set;
  expect(name).toHaveLength(100);
  expect(await ask('POST', `sets/${id}/rename`, { name: '年越し' })).toMatchObject({ status: 200 });
  expect((await ask('POST', `sets/${id}/favorite`)).data).toEqual({ success: true });
  expect((await ask('POST', `sets/${first?.id}/copy`)).data.set.name).toBe(`${first?.name} のコピー`);
  const opened = await ask('POST', `sets/${id}/active`);
  expect(opened.data).toEqual({ ok: true, activeSetId: String(id), localSetId: expect.any(Number) });
  expect((await ask('GET', 'active-set')).data).toEqual({ setId: opened.data.localSetId });

  const sets = await listed();
  expect(setsHere()).toEqual(sets.map((set) => set.name).sort());
  expect(sets).toContainEqual(
    expect.objectContaining({ name: '年越し', favorite: true, active: true, actionCount: 0 }),
  );
  expect(sets).toContainEqual(expect.objectContaining({ name: `${first?.name} のコピー`, actionCount: 14 }));
  expect(sets.filter(({ active }) => active)).toHaveLength(1);

  for (const set of sets.filter((one) => one.id === id || one.name.endsWith('コピー'))) {
    expect((await ask('DELETE', `sets/${set.id}`)).data).toEqual({ success: true });
  }
  expect(setsHere()).toHaveLength(2);
  expect(await ask('POST', `sets/${id}/active`)).toEqual({ status: 404, data: { error: 'セットが見つかりません' } });
  expect((await ask('POST', `sets/${id}/copy`)).status).toBe(404);
});

test('a game’s rules and the screen effects are there for the next gift, though the site tells nobody of his own change', async () => {
  const isHere = (name: string) =>
    api.database
      .prepare("SELECT name FROM actions WHERE enabled UNION SELECT value FROM app_settings WHERE key = 'live_effects'")
      .pluck()
      .all()
      .some((stored) => String(stored).includes(name));
  const rule = { trigger: { type: 'follow', every: 1 }, effect: 'jump', label: '大ジャンプ' };
  const { data } = await ask('PUT', 'games/quillhop/set/1/rules', { rules: [rule] });
  expect(isHere('大ジャンプ')).toBe(true);
  const [made] = data.created;
  await ask('PUT', `games/quillhop/set/1/rules/${made?.aid}/enabled`, { enabled: false });
  expect(isHere('大ジャンプ')).toBe(false);
  await ask('POST', 'effects', { name: '新しい花火' });
  expect(isHere('新しい花火')).toBe(true);
  await ask('PUT', 'games/quillhop/set/1/rules', { rules: [] });
});

test("a page's rules are those of the set that it has open, whatever is active meanwhile", async () => {
  const [id, name] = [70, 'スマホで作ったセット'];
  api.site.data.save('sets', { id, name, updated_at: '2020-01-01 00:00:00' });
  api.site.data.save('actions', { id: 71, set_id: id, name: 'rule', trigger_json: { type: 'like', data: {} } });
  // The list shows it before the program has it.
  const { localSetId } = (await ask('POST', `sets/${id}/active`)).data;
  expect(localSetId).not.toBe(id);

  const rules = async (query = '') => (await ask('GET', `actions${query}`)).data.actions.map((rule) => rule.name);
  for (const [isOn, pageId] of [
    [true, id],
    [false, localSetId],
  ] as const) {
    useSite(isOn);
    await ask('POST', `sets/${pageId}/active`);
    expect(await rules()).toEqual(['rule']);
    const [first] = await listed();
    await ask('POST', `sets/${first?.id}/active`);
    expect(await rules()).toHaveLength(14);
    expect(await rules(`?setId=${pageId}`)).toEqual(['rule']);
    for (const gone of ['999', 'x', '']) expect((await ask('GET', `actions?setId=${gone}`)).status).toBe(404);
  }
  useSite(true);
  await ask('DELETE', `sets/${id}`);
});

const LOGIN_PAGE = { status: 200, html: '<h1>login</h1>' };
const OLD_LOGIN = 'ログイン情報が古くなっています。アプリでログインし直してください';

test.each<[name: string, how: Answer, list: object, rename: object]>([
  [
    'refuses the login',
    { status: 401, json: { error: 'unauthorized' } },
    { status: 401, data: { sets: [], error: 'sets unreachable', message: OLD_LOGIN } },
    { status: 401, data: { error: 'unauthorized', message: OLD_LOGIN } },
  ],
  [
    'says why it refuses',
    { status: 409, json: { error: 'busy', message: 'あとでもう一度' } },
    { status: 409, data: { sets: [], error: 'sets unreachable', message: 'あとでもう一度' } },
    { status: 409, data: { error: 'busy', message: 'あとでもう一度' } },
  ],
  ...(['cut', LOGIN_PAGE] as const).map((how): [string, Answer, object, object] => [
    how === 'cut' ? 'breaks off' : 'answers with a page',
    how,
    {
      status: 502,
      data: { sets: [], error: 'sets unreachable', message: 'セットを読み込めませんでした。通信を確認してください。' },
    },
    { status: 502, data: { error: 'save failed' } },
  ]),
])('no failure looks like an empty list or a saved name when the site %s', async (_, how, list, rename) => {
  for (const path of ['/api/web/sets', '/api/web/sets/1/rename']) api.site.answer(path, how);
  expect(await ask('GET', 'sets')).toEqual(list);
  expect(await ask('POST', 'sets/1/rename', { name: 'x' })).toEqual(rename);
  for (const path of ['/api/web/sets', '/api/web/sets/1/rename']) api.site.answer(path, null);
});

const siteIsAsked = (name: string) =>
  vi.waitFor(() => expect(api.site.requests).toContainEqual(expect.objectContaining({ body: { name } })));

test('the last of several names stays, and one whose answer got lost arrives all the same', async () => {
  api.site.answer('/api/web/sets/2/rename', { lateMs: 100 });
  const first = ask('POST', 'sets/2/rename', { name: '1' });
  await siteIsAsked('1');
  api.site.answer('/api/web/sets/2/rename', null);
  await Promise.all([first, ask('POST', 'sets/2/rename', { name: '2' })]);
  expect(setsHere()).toContain('2');

  api.site.answer('/api/web/sets/2/rename', 'lost');
  expect((await ask('POST', 'sets/2/rename', { name: '3' })).status).toBe(502);
  await vi.waitFor(() => expect(setsHere()).toContain('3'));
});

test('edits that are under way when the program ends still get to the site', async () => {
  const other = await startTestServer({ env: { QVR_SITE_URL: api.site.url } });
  api.site.answer('/api/web/sets/2/rename', { lateMs: 300 });
  const rename = (name: string) =>
    fetch(`${other.url}/api/web/sets/2/rename`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ name }),
    }).catch(() => {});
  const answers = [rename('4')];
  await siteIsAsked('4');
  answers.push(rename('5'));
  // By the time that a later question is answered, this one has come in too.
  await fetch(`${other.url}/api/web/active-set`);
  expect(await other.stop()).toBe(0);
  // They may have come in either order.
  const asked = api.site.requests.filter(({ path }) => path === '/api/web/sets/2/rename').slice(-2);
  expect(asked.map(({ body }) => body)).toEqual(expect.arrayContaining([{ name: '4' }, { name: '5' }]));
  expect(api.site.data.rows('sets')).toContainEqual(expect.objectContaining(asked.at(-1)?.body));
  await Promise.all(answers);
  api.site.answer('/api/web/sets/2/rename', null);
});

test("an id can't lead to another address of the site", async () => {
  const before = api.site.requests.length;
  const sent = request(`${api.server.url}/`, { method: 'POST', path: '/api/web/sets/%2e%2e/copy' }).end();
  const [answer] = await once(sent, 'response');
  expect(answer.resume().statusCode).toBe(404);
  expect(api.site.requests.slice(before).filter(({ path }) => path.includes('copy'))).toEqual([]);
});
