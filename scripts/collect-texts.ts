/**
 * Puts what is new in the sources into src/languages/english.json, each text beside its neighbours, without its English;
 * and names the texts there that no source holds any more.
 *
 *   npx node scripts/collect-texts.ts
 */
import { LIST, type ListedText, readList } from './build-languages.ts';
import { write } from './build-pages.ts';
import { collectTexts } from './languages/collect.ts';

const list = readList();
const { unlisted, gone } = collectTexts(list);

for (const { ja, files } of unlisted) {
  const places = [...files].map((file) => file.replace(/^src\/(?:pages\/editor\/)?/, ''));
  const at = placeOf(places[0] ?? '');
  const { group = 'rest' } = list[at - 1] ?? {};
  list.splice(at, 0, { ja, en: '', group, where: places.join(', ') } satisfies ListedText);
  console.log(`new\t${ja}\t${places.join(', ')}`);
}
for (const { ja, where } of gone) console.log(`gone\t${ja}\t${where}`);
if (unlisted.length) write(LIST, `${JSON.stringify(list, null, 2)}\n`);

/** After the last text of the same file, else after everything but the lines of the log. */
function placeOf(file: string): number {
  const name = file.split('/').slice(-2).join('/');
  const last = list.findLastIndex(({ where }) => where.includes(name));
  return 1 + (last >= 0 ? last : list.findLastIndex(({ group }) => group !== 'log'));
}
