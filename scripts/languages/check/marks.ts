import type { Translation } from './language.ts';
import { count, EMOJI, pattern } from './words.ts';

const FIRM_MARK = /[✓✔✕★☆▾▼↗①-⑳]/gu;
const LOOSE_MARK = /[→←↑↓×●○◯■▲▸◂]/gu;
const QUOTE = /["«»„“”‟‹›「」『』]/u;

export function checkPlaces({ key, value, language, error, look }: Translation): void {
  const wanted = key.match(/\{\w+\}/gu) ?? [];
  const has = value.match(/\{\w+\}/gu) ?? [];
  for (const name of new Set([...wanted, ...has])) {
    const [there, here] = [count(key, name), count(value, name)];
    if (there !== here) error(`${name} stands ${here} times, in the key ${there} times`);
  }
  if (/[{}]/u.test(value.replace(/\{\w+\}/gu, ''))) error('a brace that belongs to no place for a value');
  if (wanted.length > 1 && wanted.join() !== has.join()) look('the places for values have changed their order');
  const tail = language.placeholderTail;
  if (tail && pattern(`\\}${tail}`).test(value)) error('an ending touches a place for a value');
}

export function checkMarks({ key, value, en, language, error, look }: Translation): void {
  const list = (text: string, marks: RegExp) => text.match(marks) ?? [];
  const [emoji, ownEmoji] = [list(key, EMOJI).join(' '), list(value, EMOJI).join(' ')];
  if (emoji !== ownEmoji) error(`emoji: "${ownEmoji}" instead of "${emoji}"`);
  const [firm, ownFirm] = [list(key, FIRM_MARK).join(''), list(value, FIRM_MARK).join('')];
  if (firm !== ownFirm) error(`marks: "${ownFirm}" instead of "${firm}"`);
  // Where one reads from right to left, "next" points to the left.
  const arrows = language.arrows === 'turned' ? turned(key) : key;
  const [loose, ownLoose] = [list(arrows, LOOSE_MARK).sort().join(''), list(value, LOOSE_MARK).sort().join('')];
  if (loose !== ownLoose) look(`marks: "${ownLoose}" instead of "${loose}"`);
  const first = /^[^\p{L}\p{N}\p{P}\s{\uFF01-\uFF5E]\uFE0F? ?/u.exec(arrows)?.[0];
  if (first && !value.startsWith(first)) error(`must begin with "${first}"`);
  if (key.includes('※') && !value.includes(language.note.trim())) error(`※ is written ${language.note.trim()}`);
  if (value.includes('...') && !key.includes('...')) error('three full stops instead of …');

  const [breaks, expected] = [count(value, '\n'), count(en, '\n')];
  const isFree =
    (language.breaks === 'none' && breaks === 0) || (language.breaks !== 'as English' && breaks < expected);
  if (breaks !== expected && !isFree) error(`${breaks} line breaks, the English text has ${expected}`);
}

function turned(text: string): string {
  const other: Record<string, string> = { '→': '←', '←': '→', '▸': '◂', '‹': '›', '›': '‹' };
  return text.replace(/[→←▸‹›]/gu, (mark) => other[mark] ?? mark);
}

export function checkQuotes({ key, value, group, language, error, look }: Translation): void {
  const { marks, byGroup = {}, also = '' } = language.quotes;
  const pair = marks ?? byGroup[group] ?? byGroup.monitor ?? '';
  const [open = '', close = open] = pair;
  // A page's arrow for "more" looks like one.
  const isArrow = (char: string) => /[‹›]/u.test(char) && /[‹›]/u.test(key);
  const wrong = [...value].find((char) => QUOTE.test(char) && !(pair + also).includes(char) && !isArrow(char));
  if (wrong) error(`quotation mark ${wrong}, here ${open}…${close}`);
  const isPiece = count(key, '「') + count(key, '『') !== count(key, '」') + count(key, '』');
  const isUneven = open === close ? count(value, open) % 2 === 1 : count(value, open) !== count(value, close);
  if (isUneven && !isPiece && !wrong && !also) error('a quotation mark without its partner');
  if (/[「『]/u.test(key) && !isPiece && !QUOTE.test(value)) look('the quotation marks are gone');
  if (open === close || isPiece) return;
  if (language.quoteInside) {
    if (pattern(`${open}(?! )|(?<! )${close}`).test(value)) error(`one blank inside ${open} ${close}`);
  } else if (pattern(`${open}\\s|\\s${close}`).test(value)) error(`no blank inside ${open}${close}`);
}
