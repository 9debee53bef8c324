import { expect, test } from 'vitest';
import { asStored, each, listOf, maybe, nameOf, number, recordOf, shaped, text } from './shape.ts';

interface Work {
  name: string;
  price: number;
  note?: string;
  sites: readonly string[];
  maker?: { name: string };
}

const WORK = recordOf<Work>({
  name: text,
  price: number,
  note: maybe(text),
  sites: listOf(text),
  maker: maybe(recordOf<{ name: string }>(each(text, 'name'))),
});
const NOTHING = { name: '', price: 0, sites: [] };

test.each([
  ['is no record', [null, 'a', 7, ['b']], []],
  ['lacks all', [{}], [NOTHING]],
  ['holds null for all', [{ name: null, price: null, note: null, sites: null, maker: null }], [NOTHING]],
  [
    'is of other kinds',
    [{ name: 7, price: '5', note: {}, sites: { a: 1 }, maker: 'b' }],
    [{ ...NOTHING, name: '7', price: 5 }],
  ],
  ['knows more', [{ ...NOTHING, since: 3, sites: ['a', null, 'b'] }], [{ ...NOTHING, since: 3, sites: ['a', 'b'] }]],
])('an entry that %s', (_what, list, drawn) => {
  expect(shaped(listOf(WORK), list)).toEqual(drawn);
});

test('a name is never endless, and turns no text but its own', () => {
  const read = (name: string) => shaped(nameOf, name);
  expect(read('あ'.repeat(20_000)).length).toBe(200);
  // The direction turns right to left, and back at the end.
  const back = '\u202C';
  expect(['שלום', '\u202Eabc', `\u202Eabc${back}`].map(read)).toEqual(['שלום', `\u202Eabc${back}`, `\u202Eabc${back}`]);
  expect(read(`\u202E${'a'.repeat(500)}${back}`).endsWith(`a${back}`)).toBe(true);
});

test('what was drawn in shape goes back as it was stored, but for what has changed', () => {
  const stored = { name: 'Rose', price: null, sites: ['a', { newer: true }], maker: 'b' };
  const { maker: _, ...drawn } = shaped(WORK, stored);
  expect(asStored(WORK, stored, { ...drawn, name: 'Lion' })).toEqual({ ...stored, name: 'Lion', maker: undefined });
  expect(asStored(WORK, stored, { ...drawn, sites: ['a', 'c'] }).sites).toEqual(['a', 'c']);
});
