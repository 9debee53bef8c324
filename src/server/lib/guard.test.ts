import { expect, test, vi } from 'vitest';
import { guard } from './guard.ts';

test('a step that fails, at once or later, leaves a warning, and for the developer its place', async () => {
  const warn = vi.fn();
  const debug = vi.fn();
  guard({ warn, debug }, 'gift', () => {
    throw new Error('at once');
  });
  guard({ warn, debug }, 'gift', async () => {
    throw new Error('later');
  });
  guard({ warn, debug }, 'gift', () => {
    throw Object.create(null);
  });
  await Promise.resolve();
  expect(warn.mock.calls.map(([, text]) => text).sort()).toEqual(['[object]', 'at once', 'later']);
  expect(debug.mock.calls).toEqual(Array(2).fill(['gift', expect.stringContaining('guard.test.ts')]));
});
