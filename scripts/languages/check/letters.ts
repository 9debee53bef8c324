import type { Translation } from './language.ts';
import { anyOf, INVISIBLE, isName, lower, pattern, show, withoutPlaces, wordsOf } from './words.ts';

const JAPANESE = /[\u3040-\u30FA\u30FC-\u30FF]/u;
const WIDE = /[\u3000-\u3002\u3008-\u3020\u30FB\uFF01-\uFF60]/u;

/** `isText` says whether something is a text of the list itself. */
export function checkLetters(translation: Translation, isText: (text: string) => boolean): void {
  const { key, value, en, code, language, common, error, look } = translation;
  const isHan = language.script.includes('Han');
  let text = value;
  for (const [, cited = ''] of key.matchAll(/[「『]([^」』]+)[」』]/gu)) {
    const isJapanese = JAPANESE.test(cited) || (!isHan && /\p{Script=Han}/u.test(cited));
    if (!isJapanese || !text.includes(cited) || isText(cited)) continue;
    look(`"${cited}" stays Japanese: right only when viewers type it`);
    text = text.replace(cited, '');
  }
  for (const name of common.asWritten) if (key.includes(name)) text = text.replace(name, '');
  const left = JAPANESE.exec(text) ?? (isHan ? null : (/\p{Script=Han}/u.exec(text) ?? WIDE.exec(text)));
  if (left) error(`Japanese is left: ${left[0]}`);
  if (value !== value.normalize('NFC')) error('not in normal form C');

  const own = anyOf(['Latin', 'Common', 'Inherited', 'Han', 'Hiragana', 'Katakana', ...language.script]);
  const foreign = pattern(`(?!${own})\\p{L}`).exec(text)?.[0];
  if (foreign) error(`a letter of another script: ${foreign}`);
  if (
    /\p{Script=Latin}[\p{Script=Cyrillic}\p{Script=Greek}]|[\p{Script=Cyrillic}\p{Script=Greek}]\p{Script=Latin}/u.test(
      text,
    )
  )
    error('letters of two scripts in one word');
  if (language.digits === 'ascii' && /(?![0-9])\p{Nd}/u.test(text)) error('digits other than 0 to 9');
  checkBanned(translation, text);
  checkInvisible(translation);

  if (!language.script.includes('Latin')) {
    const word = wordsOf(withoutPlaces(text)).find((one) => /^[A-Za-z]{3,}$/u.test(one) && !isName(one, translation));
    if (word) look(`an English word? ${word}`);
  } else if (language.letters !== undefined) {
    const alphabet = lower(language.letters + en, code);
    const odd = lower(withoutPlaces(text), code)
      .match(/(?![a-z])\p{L}/gu)
      ?.find((char) => !alphabet.includes(char));
    if (odd && !left) look(`${odd} is no letter of the language`);
  }
}

function checkBanned({ key, language, error }: Translation, text: string) {
  const { chars = '', range = '', words = [], sequences = [], note } = language.never ?? {};
  // What the key has itself may stay, but Chinese has its own form of many.
  const mayStay = (char: string) => !language.script.includes('Han') && !/[\w\s]/u.test(char) && key.includes(char);
  const banned = [...text].find((char) => chars.includes(char) && !mayStay(char));
  if (banned) error(`never ${show(banned)}: ${note}`);
  for (const part of range.split(' ').filter(Boolean)) {
    if (pattern(`[\\u{${part.replace('-', '}-\\u{')}}]`).test(text)) error(`never U+${part}: ${note}`);
  }
  const own = words.length ? wordsOf(text) : [];
  for (const word of words) if (own.includes(word)) error(`never "${word}"`);
  for (const piece of sequences) if (text.includes(piece)) error(`never "${piece}"`);
}

function checkInvisible({ key, value, language, error }: Translation) {
  for (const char of value.match(INVISIBLE) ?? []) {
    if (!language.invisible?.includes(char)) error(`the invisible character ${show(char)}`);
  }
  if (language.zwj && pattern(`${language.zwj}|(?<!\u0DCA)\u200D`).test(value))
    error('the joiner U+200D stands between \u0DCA and ර or ය, and only there');
  if (/[\u00A0\u202F\u2007]/u.test(value)) error('a no-break blank');
  if (value.match(/\uFE0F/gu)?.length !== key.match(/\uFE0F/gu)?.length)
    error('U+FE0F stands exactly where the key has it');
}
