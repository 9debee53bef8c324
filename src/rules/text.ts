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
