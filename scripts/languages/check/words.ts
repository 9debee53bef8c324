import type { Translation } from './language.ts';

export const EMOJI =
  /[\u25B6\u23F9\u23F8\u26A0\u2714\u2705\u23F1\u23F3\u2B07\u2699\u2728\u2B50\u26A1\u26CF\u2764\u2694\u2602\u26E9\u26F2\u2604\u2B06\u{1F000}-\u{1FBFF}]\uFE0F?/gu;
const EMOJI_AND_BLANK = new RegExp(`${EMOJI.source}[ \u00A0]?`, 'gu');
export const INVISIBLE = /[\u00AD\u061C\u200B-\u200F\u202A-\u202E\u2060-\u2069\uFEFF]/gu;

const patterns = new Map<string, RegExp>();

/** A language's own pattern, made once for its thousands of texts. */
export function pattern(source: string): RegExp {
  const made = patterns.get(source) ?? new RegExp(source, 'u');
  patterns.set(source, made);
  return made;
}

export function anyOf(scripts: readonly string[]): string {
  return `[${scripts.map((name) => `\\p{Script=${name}}`).join('')}]`;
}

export function count(text: string, piece: string): number {
  let found = 0;
  for (let at = text.indexOf(piece); at >= 0; at = text.indexOf(piece, at + piece.length)) found++;
  return found;
}

export function withoutEmoji(text: string): string {
  return text.replace(EMOJI_AND_BLANK, '').trim();
}

export function withoutPlaces(text: string): string {
  return text.replace(/\{\w+\}/gu, ' ');
}

export function wordsOf(text: string): string[] {
  return text.match(/[\p{L}\p{M}]+/gu) ?? [];
}

/** Turkish and Azerbaijani have a small letter of their own for I. */
export function lower(text: string, code: string): string {
  return code === 'tr' || code === 'az' ? text.toLocaleLowerCase(code) : text.toLowerCase();
}

export function unaccented(text: string, code: string): string {
  return lower(text, code)
    .normalize('NFD')
    .replace(/[\u0300-\u036F]/gu, '');
}

/** Names of products and formats are the same in every language. */
export function isName(word: string, { key, code, common }: Translation): boolean {
  const small = lower(word, code);
  return lower(key, code).includes(small) || common.latin.some((name) => lower(name, code) === small);
}

export function show(text: string): string {
  return JSON.stringify(text).replace(
    INVISIBLE,
    (char) => `\\u${char.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}`,
  );
}
