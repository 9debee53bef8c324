import { afterEach, expect, test, vi } from 'vitest';

vi.mock('../../my-sets/index.ts', async () => {
  const { signal } = await import('@preact/signals');
  return { currentSetId: signal(3), isSetShown: signal(true), setMarks: signal({ using: null }) };
});

afterEach(() => vi.unstubAllGlobals());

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
