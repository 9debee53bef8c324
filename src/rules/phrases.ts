/** Texts for people have named places for values: "（{exe}）のフォルダ". As such they are keys of the translations. */
import { literally } from './text.ts';

const PLACE = /\{(\w+)\}/;
const PLACES = new RegExp(PLACE, 'g');

export interface Phrase {
  names: string[];
  /** What stands around the places, from start to end. */
  fixed: string[];
  pattern: RegExp;
}

/** Some places take nothing but a number. */
export function readPhrase(text: string, isNumber: (name: string) => boolean = () => false): Phrase {
  // Every second piece is a name.
  const pieces = text.split(PLACE);
  const patternAt = (index: number) => {
    const [name = '', behind = '', next] = pieces.slice(index);
    if (isNumber(name)) return '[0-9][0-9,.]*';
    // A value ends where the text goes on for the first time. To try the later places as well would take a long text
    // seconds, and gains something only before a number and at the end.
    return next === undefined || isNumber(next) ? '[^]+?' : `[^](?:(?!${literally(behind)})[^])*`;
  };
  const source = pieces.map((piece, index) => (index % 2 ? `(${patternAt(index)})` : literally(piece)));
  return {
    names: pieces.filter((_, index) => index % 2),
    fixed: pieces.filter((_, index) => index % 2 === 0),
    pattern: new RegExp(`^${source.join('')}$`),
  };
}

/** What stands at the places of a text that is this phrase, filled in. */
export function valuesIn(text: string, { names, pattern }: Phrase): Record<string, string> | null {
  const found = pattern.exec(text);
  return found && Object.fromEntries(names.map((name, index) => [name, found[index + 1] ?? '']));
}

/** A place without a value stays as it is written. */
export function fillPhrase(text: string, values: Readonly<Record<string, unknown>>): string {
  return text.replace(PLACES, (place, name) => (Object.hasOwn(values, name) ? String(values[name]) : place));
}
