/**
 * Puts what is new in the sources into src/languages/english.json, each text after the last one of the same file, without
 * its English; names the texts there that no source holds any more; and writes anew where each text stands, for files move.
 *
 *   npx node scripts/collect-texts.ts
 */
import { LIST, type ListedText, readList } from './build-languages.ts';
import { write } from './build-pages.ts';
import { collectTexts } from './languages/collect.ts';

const list = readList();
const { unlisted, gone, filesOf } = collectTexts(list);

for (const text of list) text.where = placesIn(filesOf(text.ja)) || text.where;
for (const { ja, files } of unlisted) {
  const where = placesIn([...files]);
  const at = placeOf(where);
  const { group = 'rest' } = list[at - 1] ?? {};
  list.splice(at, 0, { ja, en: '', group, where } satisfies ListedText);
  console.log(`new\t${ja}\t${where}`);
}
for (const { ja, where } of gone) console.log(`gone\t${ja}\t${where}`);
write(LIST, `${JSON.stringify(list, null, 2)}\n`);

/** A word that stands everywhere is explained by a few of its places. */
function placesIn(files: readonly string[]): string {
  return files
    .slice(0, 3)
    .map((file) => file.replace(/^src\/(?:pages\/editor\/)?/, ''))
    .join(', ');
}

/** After the last text of the same file, or of its folder; else after everything but the lines of the log. */
function placeOf(where: string): number {
  const [file = ''] = where.split(', ');
  const last = [file, file.slice(0, file.lastIndexOf('/') + 1)]
    .map((place) => (place ? list.findLastIndex((text) => text.where.includes(place)) : -1))
    .find((index) => index >= 0);
  return 1 + (last ?? list.findLastIndex(({ group }) => group !== 'log'));
}
