import { numberOr } from './values.ts';

/** At most `max` code units of a text. An emoji that the cut would halve is left out whole. */
export function cutText(text: string, max: number): string {
  return text.length <= max ? text : text.slice(0, max).replace(/[\uD800-\uDBFF]$/, '');
}

/** Any value as text. `String` alone throws for some objects, `Object.create(null)` for one. */
export function textOf(value: unknown): string {
  try {
    return String(value);
  } catch {
    return `[${typeof value}]`;
  }
}

/** A set's name as a part of a file name, with nothing in it that Windows refuses. */
export function sanitizeSetNameForFile(name: unknown): string {
  const bare = textOf(name ?? '').replace(/[\\/:*?"<>|\p{Cc}]/gu, '');
  return cutText(bare.trim(), 50) || '無題';
}

/** For a pattern that means this very text. */
export function literally(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
}

/** Made at its first use: that takes longer than the rest of a start. */
let groups: Intl.NumberFormat | undefined;

/** 12345 as "12,345" in every language, whatever the machine's own way is. What is no number shows as 0. */
export function withCommas(value: unknown): string {
  groups ??= new Intl.NumberFormat('en-US');
  return groups.format(numberOr(value, 0));
}
