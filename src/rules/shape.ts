import { cutText } from './text.ts';
import { asList, asRecord, isRecord, numberOr } from './values.ts';

/**
 * The shape in which records from elsewhere are drawn. One odd record among hundreds must not take the whole page away, so
 * a field that is missing or of another kind reads as nothing, and what is no record at all is left out of its list.
 * Fields that no shape names stay.
 *
 * Only for looking: what is saved goes out as it was stored (`asStored`), or a newer site's data would be lost.
 */
export interface Shape<T> {
  /** Undefined for a value of another kind. */
  read(value: unknown): T | undefined;
  /** What stands there then. */
  none: T;
}

export const text: Shape<string> = {
  read: (value) => (typeof value === 'string' || typeof value === 'number' ? String(value) : undefined),
  none: '',
};

/** Longer than any that is given in earnest. Over one of 20,000 letters a browser ponders for 20 s where to break the line. */
const LONGEST_NAME = 200;

/** A name that somebody has typed. It stands in the middle of the page's own words, and must not upset them. */
export const nameOf: Shape<string> = {
  read(value) {
    const name = text.read(value);
    return name && withOwnDirection(cutText(name, LONGEST_NAME));
  },
  none: '',
};

/** A name may turn the direction of what follows, and not turn it back. */
function withOwnDirection(name: string): string {
  const open = (turns: RegExp, ends: RegExp) =>
    Math.max(0, (name.match(turns)?.length ?? 0) - (name.match(ends)?.length ?? 0));
  const [isolated, turned] = [open(/[\u2066-\u2068]/g, /\u2069/g), open(/[\u202A\u202B\u202D\u202E]/g, /\u202C/g)];
  return name + '\u2069'.repeat(isolated) + '\u202C'.repeat(turned);
}

/** Here an empty text is no number, and so no price. */
export const number: Shape<number> = {
  read: (value) => (value === '' ? undefined : numberOr(value, undefined)),
  none: 0,
};

export const yesOrNo: Shape<boolean> = {
  read: (value) => (value === undefined || value === null ? undefined : Boolean(value)),
  none: false,
};

/** A number or a text, as it is. */
export const idOf: Shape<string | number> = {
  read: (value) => (typeof value === 'string' || typeof value === 'number' ? value : undefined),
  none: '',
};

/** Left to whoever uses it. */
export const anything: Shape<unknown> = { read: (value) => value, none: undefined };

/** A record of any fields. */
export const fields: Shape<Readonly<Record<string, unknown>>> = {
  read: (value) => (isRecord(value) ? value : undefined),
  none: {},
};

export function oneOf<Choice extends string>(choices: readonly Choice[], none: Choice): Shape<Choice> {
  return { read: (value) => choices.find((choice) => choice === value), none };
}

/** A field that is left out when it can't be read. */
export function maybe<T>({ read }: Pick<Shape<T>, 'read'>): Shape<T | undefined> {
  return { read, none: undefined };
}

/** A field that may be empty. */
export function orNull<T>({ read }: Pick<Shape<T>, 'read'>): Shape<T | null> {
  return { read, none: null };
}

export function listOf<T>({ read }: Pick<Shape<T>, 'read'>): Shape<readonly T[]> {
  return {
    read: (value) => (Array.isArray(value) ? value.map(read).filter((entry) => entry !== undefined) : undefined),
    none: [],
  };
}

/** A table by names that nobody knows beforehand. */
export function tableOf<T>({ read }: Pick<Shape<T>, 'read'>): Shape<Readonly<Record<string, T>>> {
  return {
    read(value) {
      if (!isRecord(value)) return undefined;
      const entries = Object.entries(value).map(([name, entry]) => [name, read(entry)] as const);
      return Object.fromEntries(entries.filter((entry): entry is [string, T & {}] => entry[1] !== undefined));
    },
    none: {},
  };
}

/** The same shape for several fields of a record. */
export function each<Kind, Name extends string>(shape: Kind, ...names: Name[]): Readonly<Record<Name, Kind>> {
  return Object.fromEntries(names.map((name) => [name, shape])) as Record<Name, Kind>;
}

/** `table` names all that such a record may have. */
export function recordOf<T extends object>(table: { readonly [Name in keyof T]-?: Shape<T[Name]> }): Shape<T> {
  const shapes = Object.entries<Shape<unknown>>(table);
  const read = (value: unknown): T | undefined => {
    if (!isRecord(value)) return undefined;
    const record: Record<string, unknown> = { ...value };
    for (const [name, shape] of shapes) {
      const field = shape.read(value[name]) ?? shape.none;
      if (field === undefined) delete record[name];
      else record[name] = field;
    }
    return record as T;
  };
  return { read, none: read({}) as T };
}

export function shaped<T>({ read, none }: Shape<T>, value: unknown): T {
  return read(value) ?? none;
}

/** What is sent of a record that was drawn in its shape: fields that the streamer hasn't changed go back as they came. */
export function asStored<T extends object>(shape: Shape<T>, stored: unknown, now: T): T {
  const drawn = shaped(shape, stored);
  const sent = Object.entries(now).map(([name, value]) => {
    const isSame = JSON.stringify(value) === JSON.stringify(drawn[name as keyof T]);
    return [name, isSame ? asRecord(stored)[name] : value];
  });
  return Object.fromEntries(sent) as T;
}

/** A list that is read and saved: it remembers how its records came. */
export function keptList<T extends { id: number }>(shape: Shape<T>) {
  let asCame: readonly unknown[] = [];
  return {
    read(list: unknown): readonly T[] {
      asCame = asList(list);
      return shaped(listOf(shape), list);
    },
    /** A record as it is sent: what wasn't changed goes back as it came. */
    sentForm<Fields extends Partial<T>>(id: number, now: Fields): Fields {
      const stored = asCame.find((record) => asRecord(record).id === id);
      return stored ? asStored<Fields>(shape as Shape<unknown> as Shape<Fields>, stored, now) : now;
    },
  };
}
