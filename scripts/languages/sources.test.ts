import { expect, test } from 'vitest';
import { readList } from '../build-languages.ts';
import { collectTexts } from './collect.ts';

test('every text that the sources show has its English', { timeout: 120_000 }, () => {
  const list = readList();
  const unlisted = collectTexts(list).unlisted.map(({ ja, files }) => `${ja} (${[...files].join(', ')})`);
  expect(unlisted, 'npx node scripts/collect-texts.ts puts them into src/languages/english.json').toEqual([]);
  expect(list.filter(({ en }) => !en.trim()).map(({ ja }) => ja)).toEqual([]);
  const keys = list.map(({ ja }) => ja);
  expect(keys.filter((ja, index) => keys.indexOf(ja) !== index || ja !== ja.trim().replace(/\s+/g, ' '))).toEqual([]);
});
