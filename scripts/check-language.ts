/**
 * What is wrong in a language's table, and what a reader should look at:
 *
 *   npx node scripts/check-language.ts CODE [--errors]
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { englishTable, LANGUAGES, readList, readTable } from './build-languages.ts';
import { checkTable, missingWordings, readRules } from './languages/check/index.ts';

const [code = ''] = process.argv.slice(2);
const rules = readRules();
const language = rules.languages[code];
if (!language) {
  console.error(`Name a language: ${Object.keys(rules.languages).join(' ')}`);
  process.exit(2);
}
const list = readList();
const table = code === 'en' ? englishTable(list) : readTable(code);
const wordsFile = join(LANGUAGES, 'words', `${code}.json`);
const words = existsSync(wordsFile) ? JSON.parse(readFileSync(wordsFile, 'utf8')) : {};
const missing = list.filter(({ ja }) => !table[ja]);
const found = checkTable(code, table, list, rules, words);
const errors = found.filter(({ level }) => level === 'error');

if (!process.argv.includes('--errors')) {
  for (const { ja } of missing) console.log(`missing\t${ja}`);
  for (const text of missingWordings(language, table)) console.log(`nowhere\t${text}`);
}
for (const { level, key, what } of process.argv.includes('--errors') ? errors : found) {
  console.log(`${level}\t${key}\t${what}`);
}
console.log(`${missing.length} missing, ${errors.length} errors, ${found.length - errors.length} to look at`);
process.exitCode = errors.length ? 1 : 0;
