import { expect, test } from 'vitest';
import { THEME_IDS } from '../../../rules/overlay/themes.ts';
import { createThemeRegistry } from './registry.ts';

let today = '2026-11-30';
const themes = createThemeRegistry(() => Date.parse(`${today}T00:00+09:00`));

test('a seasonal theme is drawn from its first day to its last, in Japan', () => {
  const cases: [day: string, stored: unknown, drawn: string | undefined][] = [
    ['2026-11-30', 'xmas~dark', 'dark'],
    ['2026-12-01', 'xmas~dark', 'xmas'],
    ['2026-12-26', 'xmas', 'xmas'],
    ['2026-12-27', 'xmas', 'standard'],
    // Over the new year.
    ['2026-12-31', 'newyear2~neon', 'newyear2'],
    ['2027-01-15', 'newyear2~neon', 'newyear2'],
    ['2027-01-16', 'newyear2~neon', 'neon'],
    ['2027-01-16', 'retro', 'retro'],
    ['2027-01-16', 'dark~xmas', undefined],
    ['2027-01-16', null, undefined],
  ];
  for (const [day, stored, drawn] of cases) {
    today = day;
    expect([day, stored, themes.resolve(stored)]).toEqual([day, stored, drawn]);
    expect(themes.pick(stored, 'glass')).toBe(drawn ?? 'glass');
  }
});

test('what can be drawn follows the season in a page that stays open', () => {
  const { IDS } = themes;
  today = '2026-12-26';
  themes.pick('standard', 'standard');
  const plain = ['standard', 'dark', 'glass', 'neon', 'cute', 'yumekawa', 'celebrate', 'retro'];
  expect([...IDS].sort()).toEqual([...plain, 'xmas', 'xmas2', 'xmas3'].sort());
  today = '2026-12-27';
  themes.pick('standard', 'standard');
  expect(IDS).not.toContain('xmas3');
  expect(IDS).toContain('newyear');
});

test('a seasonal theme keeps the plain one that it was chosen over', () => {
  today = '2026-12-10';
  expect(themes.withBase('dark', 'xmas~neon')).toBe('dark');
  expect(themes.withBase('xmas2', 'neon')).toBe('xmas2~neon');
  expect(themes.withBase('xmas2', 'xmas~neon')).toBe('xmas2~neon');
  expect(themes.withBase('xmas2', 'summer~retro')).toBe('xmas2~retro');
  expect(themes.withBase('xmas2', 'xmas')).toBe('xmas2~standard');
  expect(themes.withBase('xmas2', 'nothing~known')).toBe('xmas2~standard');
  const options = themes.options();
  const offered = THEME_IDS.filter((id) => id.includes('~') || themes.IDS.includes(id));
  expect(options.map(([id]) => id)).toEqual(offered);
  expect(options).toContainEqual(['xmas~dark', 'クリスマス（リース）']);
});
