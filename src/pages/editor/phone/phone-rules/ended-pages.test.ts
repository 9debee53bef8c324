import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import type { StoredRule } from '../../../../rules/editor/browser-games.ts';

/**
 * One set is open on the phone and at the computer. The phone ends the page at any moment, answers come late or get lost,
 * and the computer works on in between, also on what it has just got from the phone.
 */

const rule = (effect: string, label: string): StoredRule => ({
  trigger: { type: 'follow', every: 1 },
  effect,
  label,
});

let rows: StoredRule[] = [];
let lastId = 0;
let random: (below: number) => number = () => 0;
let isWell = false;
let isRefusing = false;
let isFull = false;
/** Lists that have left the phone, and not arrived yet. */
let travelling = new Set<() => void>();

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

beforeEach(() => {
  vi.useFakeTimers();
  rows = ['a', 'b', 'c', 'd'].map((name, at) => ({ ...rule(name, name), _aid: at + 1 }));
  lastId = 4;
  isWell = false;
  isRefusing = false;
  isFull = false;
  vi.stubGlobal('localStorage', browserStorage());
  vi.stubGlobal('fetch', async (_path: string, { method, body = '' }: { method: string; body?: string }) => {
    await sleep(random(300));
    if (isRefusing) return Response.json({}, { status: 404 });
    if (method === 'GET') {
      const stored = structuredClone(rows);
      await sleep(random(300));
      if (!isWell && random(6) === 0) throw new TypeError('lost');
      return Response.json({ rules: stored });
    }
    let created: object[] = [];
    const arrive = () => {
      travelling.delete(arrive);
      created = store(JSON.parse(body).rules);
    };
    travelling.add(arrive);
    await sleep(random(300));
    if (!isWell && random(4) === 0) travelling.delete(arrive);
    if (travelling.has(arrive)) arrive();
    else throw new TypeError('lost on its way');
    await sleep(random(1000));
    if (!isWell && random(3) === 0) throw new TypeError('its answer was lost');
    return Response.json({ created });
  });
});
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function store(sent: StoredRule[]): object[] {
  const created: object[] = [];
  rows = sent.flatMap((one, index) => {
    if (one._aid !== undefined) return rows.some(({ _aid }) => _aid === one._aid) ? one : [];
    created.push({ index, aid: ++lastId });
    return { ...one, _aid: lastId };
  });
  return created;
}

function browserStorage() {
  const hidden = (value: unknown) => ({ value, enumerable: false });
  const items: Record<string, string> = {};
  return Object.defineProperties(items, {
    getItem: hidden((key: string) => items[key] ?? null),
    setItem: hidden((key: string, text: string) => {
      if (isFull) throw new Error('There is no room');
      items[key] = text;
    }),
    removeItem: hidden((key: string) => delete items[key]),
  });
}

/** Each has its scripts anew. */
async function openPage(account = 'mika@example.com') {
  vi.resetModules();
  const { createUnsaved, keepUnsavedOf } = await import('../../saving/unsaved.ts');
  const { createSetRules, newRuleKey } = await import('./set-rules.ts');
  keepUnsavedOf(account);
  const rules = createSetRules('/api/web/games/quillhop/set/5', createUnsaved('quillhop 5 rules'));
  return {
    rules,
    add(label: string) {
      const above = rules.list.peek()?.[0]?.key ?? null;
      rules.change({ is: 'added', rule: { ...rule('storm', label), key: newRuleKey() }, above });
    },
    name(effect: string, label: string) {
      const key = rules.list.peek()?.find((one) => one.effect === effect)?.key ?? '';
      rules.change({ is: 'written', key, fields: { label } });
    },
  };
}

/** What has left the phone may still arrive. */
function endPage() {
  for (const arrive of travelling) if (random(2)) arrive();
  travelling = new Set();
  vi.clearAllTimers();
}

async function passUntil<Result>(work: Promise<Result>): Promise<Result> {
  let isOver = false;
  void work.finally(() => {
    isOver = true;
  });
  while (!isOver) await vi.advanceTimersByTimeAsync(50);
  return work;
}

const SEEDS = Array.from({ length: 12 }, (_, index) => index + 1);

test.each(SEEDS)('every change is there at the end, once (%i)', async (seed) => {
  let state = seed;
  random = (below) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fff_ffff;
    return (state >>> 8) % below;
  };
  const added: string[] = [];
  const named = new Map<string, string>();
  const notes = new Map<unknown, string>();
  const gone = new Set<unknown>();
  for (let visit = 1; visit <= 12; visit++) {
    const page = await openPage();
    void page.rules.flush();
    await vi.advanceTimersByTimeAsync(random(1500));
    page.rules.awaitNews()(structuredClone(rows));
    for (let left = random(4); left > 0; left--) {
      const label = `phone ${visit}.${left}`;
      page.add(label);
      added.push(label);
      const effect = ['a', 'b', 'c', 'd'][random(4)] as string;
      page.name(effect, label);
      named.set(effect, label);
      await vi.advanceTimersByTimeAsync(random(1200));
    }
    // It is put away, and may be gone before all is said.
    void page.rules.flush();
    await vi.advanceTimersByTimeAsync(random(2500));
    endPage();

    const there = rows[random(rows.length)] as StoredRule;
    const note = `computer ${visit}`;
    notes.set(there._aid, note);
    rows = rows.map((row) => (row === there ? { ...row, note, trigger: { type: 'like', every: visit } } : row));
    const first = rows.find(({ effect }) => effect !== 'storm');
    if (first && random(4) === 0) {
      gone.add(first._aid);
      rows = rows.filter((row) => row !== first);
    }
  }

  isWell = true;
  const { rules } = await openPage();
  expect(await passUntil(rules.flush())).toBe(true);
  const labels = rows.filter(({ effect }) => effect === 'storm').map(({ label }) => label);
  expect(labels.sort()).toEqual(added.sort());
  for (const [id, note] of notes) if (!gone.has(id)) expect(rows.find(({ _aid }) => _aid === id)?.note).toBe(note);
  for (const { effect, label } of rows) if (effect !== 'storm') expect(label).toBe(named.get(effect) ?? effect);
  expect(rows.filter(({ _aid }) => gone.has(_aid))).toEqual([]);
  expect(Object.keys(localStorage)).toEqual([]);
});

const effects = () => rows.map(({ effect }) => effect).join('');
/** With the list as it is now, and one rule more that the site hasn't heard of. */
async function openAndAdd() {
  const page = await openPage();
  page.rules.awaitNews()(structuredClone(rows));
  page.add('new');
  return page;
}

test('what one account has left waits for it, and what the site has refused is left for good', async () => {
  isWell = true;
  random = () => 0;
  await openAndAdd();
  endPage();
  const other = await openPage('ken@example.com');
  await passUntil(other.rules.flush());
  expect(effects()).toBe('abcd');

  isRefusing = true;
  await passUntil((await openPage()).rules.flush());
  isRefusing = false;
  endPage();
  await passUntil((await openPage()).rules.flush());
  expect(effects()).toBe('abcd');
  expect(Object.keys(localStorage)).toEqual([]);
});

test('a page that is closed sends no old list, unless nothing else keeps the change', async () => {
  isWell = true;
  random = () => 0;
  const close = async ({ rules }: Awaited<ReturnType<typeof openPage>>) => {
    rules.leave();
    await vi.advanceTimersByTimeAsync(10);
    endPage();
  };
  isFull = true;
  await close(await openAndAdd());
  expect(effects()).toBe('stormabcd');

  isFull = false;
  await close(await openAndAdd());
  expect(effects()).toBe('stormabcd');
  const page = await openAndAdd();
  // The newest list is there by now.
  await vi.advanceTimersByTimeAsync(10);
  await close(page);
  expect(effects()).toBe('stormstormstormabcd');

  const refused = await openAndAdd();
  isRefusing = true;
  await passUntil(refused.rules.flush());
  isRefusing = false;
  await close(refused);
  expect(effects()).toBe('stormstormstormabcd');
});

test('of two open pages the newer one saves what waits in the other, which then waits for nothing', async () => {
  isWell = true;
  random = () => 0;
  const older = await openAndAdd();
  const newer = await openPage();
  await passUntil(newer.rules.flush());
  await passUntil(older.rules.flush());
  expect(effects()).toBe('stormabcd');
  expect(older.rules.state.value).toEqual({ is: 'unchanged' });
});
