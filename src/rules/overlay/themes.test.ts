import { expect, test } from 'vitest';
import { THEME_IDS, THEMES } from './themes.ts';

test('a seasonal theme can be stored with each plain one, and only with those', () => {
  expect(THEMES).toHaveLength(47);
  expect(new Set(THEME_IDS).size).toBe(359);
  expect(THEME_IDS).toEqual(expect.arrayContaining(['standard', 'xmas', 'xmas~dark', 'halloween3~retro']));
  expect(THEME_IDS).not.toContain('dark~xmas');
  expect(THEME_IDS).not.toContain('xmas~snow');
});
