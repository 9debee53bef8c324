import { expect, test } from 'vitest';
import { THEME_IDS, THEMES } from './themes.ts';

const PLAIN = 'standard dark glass neon cute yumekawa celebrate retro'.split(' ');
const SEASONAL = `
  xmas xmas2 xmas3 autumn autumn2 autumn3 autumn4 moon2 moon3 newyear newyear2 newyear3 snow snow2 snow3 valentine
  valentine2 valentine3 hina hina2 hina3 sakura sakura2 sakura3 kodomo kodomo2 kodomo3 tsuyu tsuyu2 tsuyu3 tanabata
  tanabata2 tanabata3 summer summer2 summer3 halloween halloween2 halloween3`
  .trim()
  .split(/\s+/);

test('a seasonal theme can be stored with each plain one, and only with those', () => {
  expect(THEMES.map(({ id }) => id).sort()).toEqual([...PLAIN, ...SEASONAL].sort());
  const pairs = SEASONAL.flatMap((theme) => PLAIN.map((base) => `${theme}~${base}`));
  expect(THEME_IDS.toSorted()).toEqual([...PLAIN, ...SEASONAL, ...pairs].sort());
});
