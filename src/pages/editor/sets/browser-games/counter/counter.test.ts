import { afterEach, expect, test, vi } from 'vitest';

vi.mock('../../my-sets/index.ts', async () => {
  const { signal } = await import('@preact/signals');
  return { currentSetId: signal(3), isSetShown: signal(true), setInUse: signal(3), setMarks: signal({ using: null }) };
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a correction is told also when a later look at the number was answered before it', async () => {
  let correct = () => {};
  const corrected = new Promise<void>((resolve) => {
    correct = resolve;
  });
  vi.stubGlobal('fetch', async (_address: unknown, { method = 'GET' } = {}) => {
    if (method === 'POST') await corrected;
    return Response.json({ value: 1198, start: 1000, setName: 'Drummick' });
  });
  const { addToCounter, counter, readCounter } = await import('./counter.ts');
  await readCounter(3);
  const press = addToCounter(100);
  await Promise.resolve();
  await readCounter(3);
  expect(counter.value.done).toBe('');
  correct();
  await press;
  expect(counter.value.done).toContain('✓ 「Drummick」の数字を 1,198 にしました');
});

test.each([502, 200])(
  'a correction with an empty answer (%i) shows what the number is now, and is called neither done nor undone',
  async (status) => {
    let value = 1000;
    vi.stubGlobal('fetch', async (_address: unknown, { method = 'GET' } = {}) => {
      if (method === 'GET') return Response.json({ value, start: 1000 });
      value += 100;
      return new Response('', { status });
    });
    const { addToCounter, counter, readCounter } = await import('./counter.ts');
    await readCounter(3);
    await addToCounter(100);
    expect(counter.value).toMatchObject({ number: { value: 1100 }, problem: expect.stringContaining('いまの数字') });
  },
);

test.each([
  ['hears a moment later which set is in use', '3', 1300],
  ['stays with another set, but is not asked for ever', '2', 1000],
])('the number is looked at once more when the site %s', async (_what, later, shown) => {
  vi.useFakeTimers();
  const site = vi.fn(async () => {
    const usingSetId = site.mock.calls.length > 1 ? later : '2';
    return Response.json({ value: usingSetId === '3' ? 1300 : 1000, start: 1000, usingSetId });
  });
  vi.stubGlobal('fetch', site);
  const { counter, readCounter } = await import('./counter.ts');
  await readCounter(3);
  expect(counter.value.number?.value).toBe(1000);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(counter.value.number?.value).toBe(shown);
  expect(site).toHaveBeenCalledTimes(2);
});
