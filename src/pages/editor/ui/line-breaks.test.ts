import { expect, test } from 'vitest';
import { piecesOf } from './line-breaks.ts';

test.each([
  ['配信タイマー', ['配信', 'タイマー']],
  ['ストップウォッチ', ['ストップ', 'ウォッチ']],
  ['ギフトの山', ['ギフト', 'の山']],
  ['時計', ['時計']],
])('%s', (text, pieces) => {
  expect(piecesOf(text)).toEqual(pieces);
});
