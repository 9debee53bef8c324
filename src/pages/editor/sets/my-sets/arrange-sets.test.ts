import { expect, test } from 'vitest';
import type { WebSet } from '../../../../rules/editor/sets.ts';
import { arrangeSets } from './arrange-sets.ts';

const set = (id: number, favorite = false): WebSet => ({ id, name: `${id}`, actionCount: 0, favorite });
const idle = { connected: null, using: null, running: new Set<number>() };

test.each([
  ['five ordinary sets are shown', [], idle, [1, 2, 3, 4, 5]],
  ['pinned ones are shown besides', [2, 8], idle, [1, 2, 3, 4, 5, 6, 8]],
  ['so is the live one, wherever it stands', [], { ...idle, connected: 3 }, [1, 2, 3, 4, 5, 6]],
  [
    'one that is in use or runs comes out of hiding',
    [],
    { ...idle, using: 7, running: new Set([8]) },
    [1, 2, 3, 4, 5, 7, 8],
  ],
  ['and changes nothing where it was in sight', [], { ...idle, using: 1, running: new Set([2]) }, [1, 2, 3, 4, 5]],
])('%s', (_, pinned: number[], marks, expected) => {
  const all = [1, 2, 3, 4, 5, 6, 7, 8].map((id) => set(id, pinned.includes(id)));
  const { shown, hidden } = arrangeSets(all, marks);
  expect(shown.map(({ id }) => id)).toEqual(expected);
  expect(hidden).toEqual(all.filter(({ id }) => !expected.includes(id)));
});
