import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { cleanUp, testFolder } from '../../test/server.ts';
import { createLanguage } from './language.ts';

const i18nDir = join(testFolder(), 'i18n');
mkdirSync(i18nDir);
// As in the program's own folder, where a script that is loaded as a module hands nothing over.
writeFileSync(join(i18nDir, 'package.json'), '{ "type": "module" }');
const dictionary = (name: string, table: object) =>
  writeFileSync(
    join(i18nDir, `${name}.js`),
    `if (typeof module !== 'undefined' && module.exports) module.exports = ${JSON.stringify(table)};`,
  );
dictionary('en', { 読み込み中: 'Loading' });
dictionary('pt-screen', {});
dictionary('en-screen', {
  読み込み中: 'Screen table',
  '（{exe}）のフォルダ': 'Folder of {exe}',
  '{a}の{b}': '{b} of {a}, {c}',
});
afterAll(cleanUp);

const language = (remembered: string, system: string) =>
  createLanguage({ i18nDir, rememberedLang: () => remembered, systemLocale: () => system });

test.each([
  ['en', 'pt', 'ja-JP', 'en'],
  ['EN', 'pt', 'ja-JP', 'pt'],
  ['en-US', '', 'ja-JP', 'ja'],
  ['xx', '../en', '', 'ja'],
  ['', '', 'pt-BR', 'pt'],
  ['', '', 'sv-SE', 'en'],
])('hint "%s", account "%s" and system "%s" give %s', (hint, remembered, system, expected) => {
  expect(language(remembered, system).uiLangNow(hint)).toBe(expected);
});

test.each([
  ['読み込み中', 'Loading'],
  ['（$&.exe）のフォルダ', 'Folder of $&.exe'],
  ['甲の乙の丙', '乙の丙 of 甲, {c}'],
  ['constructor', 'constructor'],
  ['{a}の{b}', '{b} of {a}, {c}'],
])('%s is translated to %s', (text, expected) => {
  expect(language('en', '').trMain(text)).toBe(expected);
  expect(language('en', '').trMain(text, 'ja')).toBe(text);
});

test("the program's own tables have the shell's texts, and no general one stands before the folder window's title", () => {
  const program = join(import.meta.dirname, '..', '..');
  const { trMain } = createLanguage({
    i18nDir: join(program, 'public', 'i18n'),
    rememberedLang: () => '',
    systemLocale: () => 'en',
  });
  const texts: { ja: string; en: string }[] = JSON.parse(
    readFileSync(join(program, 'src', 'languages', 'english.json'), 'utf8'),
  );
  const english = new Map(texts.map(({ ja, en }) => [ja, en]));
  for (const text of ['読み込み中...', 'フォルダを選ぶ', 'ゲームのフォルダ（{x} のある所）を選ぶ']) {
    expect(trMain(text.replace('{x}', 'game.exe'))).toBe(english.get(text)?.replace('{x}', 'game.exe'));
  }
});
