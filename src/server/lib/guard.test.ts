import { expect, test, vi } from 'vitest';
import { guard } from './guard.ts';

test('a step that fails, at once or later, leaves a warning and nothing else', async () => {
  const warn = vi.fn();
  guard({ warn }, 'gift', () => {
    throw new Error('at once');
  });
  guard({ warn }, 'gift', async () => {
    throw new Error('later');
  });
  guard({ warn }, 'gift', () => {
    throw Object.create(null);
  });
  await Promise.resolve();
  expect(warn.mock.calls.map(([, text]) => text).sort()).toEqual(['[object]', 'at once', 'later']);
});
