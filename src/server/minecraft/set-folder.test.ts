import { join } from 'node:path';
import { expect, test } from 'vitest';
import { setServerDir } from './set-folder.ts';

test('only the number of a set names a folder', () => {
  expect(setServerDir('data', 12)).toBe(join('data', 'servers', '12'));
  for (const stranger of [
    0,
    -1,
    1.5,
    Number.NaN,
    Number.POSITIVE_INFINITY,
    '',
    '12',
    '..',
    '1/..',
    null,
    undefined,
    [3],
  ]) {
    expect(() => setServerDir('data', stranger as never)).toThrow('セットの番号ではありません');
  }
});
