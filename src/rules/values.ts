export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The value as a record to read fields from. Anything else, a list too, reads as an empty one. */
export function asRecord(value: unknown): Readonly<Record<string, unknown>> {
  return isRecord(value) ? value : {};
}

/** The value as a list. Anything else reads as an empty one. */
export function asList(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

/** Whether a table has an entry of that name. Names that come from outside may be any text. */
export function isKeyOf<Table extends object>(table: Table, name: unknown): name is keyof Table {
  return typeof name === 'string' && Object.hasOwn(table, name);
}

/** "#" and six hexadecimal digits, in lower case. Any other value becomes the fallback. */
export function colorOr<Fallback>(value: unknown, fallback: Fallback): string | Fallback {
  return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value.toLowerCase() : fallback;
}

/**
 * Numbers are stored and sent as numbers or as text; an empty text is 0. What is missing, unreadable or not finite
 * reads as the fallback.
 */
export function numberOr<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  const number = typeof value === 'string' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback;
}

/** How many of something are meant: when nothing readable is said, or 0, it is one. */
export function countOf(value: unknown): number {
  return numberOr(value, 1) || 1;
}

export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}
