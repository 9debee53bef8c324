import { expect, test, vi } from 'vitest';

vi.mock('../../my-sets/index.ts', async () => {
  const { signal } = await import('@preact/signals');
  return { currentSetId: signal(3), isSetShown: signal(true), setMarks: signal({ using: null }) };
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
  vi.unstubAllGlobals();
});
