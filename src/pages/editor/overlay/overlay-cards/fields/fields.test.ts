import { expect, test } from 'vitest';
import type { CardField } from '../../../../../rules/overlay/card-definition.ts';
import { gradientOf, wordColours } from './colours.tsx';
import { shownFields } from './fields.ts';
import { partsOf } from './text.tsx';

test('a field is shown while all of its conditions hold, stored or by default', () => {
  const fields: readonly CardField[] = [
    { k: 'star', type: 'bool', def: true },
    { k: 'snow', type: 'enum', def: 'few' },
    {
      k: 'glow',
      showIf: [
        { k: 'star', in: true },
        { k: 'snow', in: ['few', 'many'] },
      ],
    },
    { k: 'sound', type: 'bool', inRow: true },
  ];
  const shown = (values: object) => shownFields(fields, { ...values }).map(({ k }) => k);
  expect(shown({})).toEqual(['star', 'snow', 'glow']);
  expect(shown({ snow: 'off' })).toEqual(['star', 'snow']);
  expect(shown({ star: 'true' })).toEqual(['star', 'snow']);
});

test('stored texts and colours are read as earlier versions wrote them', () => {
  expect(partsOf('あけまして おめでとう', 3)).toEqual(['あけまして', 'おめでとう', '']);
  expect(partsOf('お誕生日\t\tさくら さん', 3)).toEqual(['お誕生日', '', 'さくら さん']);
  expect([gradientOf('#FFD34D,#ff7a45'), gradientOf('red,blue'), gradientOf('#ffd34d')]).toEqual([
    ['#ffd34d', '#ff7a45'],
    null,
    null,
  ]);
});

test('a broken list of words gives way to the first one, an empty list stays empty', () => {
  const def = [{ word: '草', color: '#53fc18' }];
  const own = { word: '8888', color: '#ffd34d' };
  expect(wordColours(undefined, def)).toEqual(def);
  expect(wordColours([], def)).toEqual([]);
  expect(wordColours([{ word: 'x'.repeat(21), color: '#ffffff' }, 7], def)).toEqual(def);
  expect(wordColours([{ word: 'a', color: 'red' }, own], def)).toEqual([own]);
  expect(wordColours(Array(40).fill(own), def)).toHaveLength(30);
});
