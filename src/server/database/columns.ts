import { textOf } from '../../rules/text.ts';
import { asRecord } from '../../rules/values.ts';

/** Text first: a number bound to a text column would be stored as "2.0". What is empty is stored as no value. */
export function textOrNull(value: unknown): string | null {
  return textOf(value ?? '') || null;
}

/** The record in a JSON column, an empty one when the text can't be read: one bad row must not fail a whole list. */
export function parseRecord(json: string): Readonly<Record<string, unknown>> {
  try {
    return asRecord(JSON.parse(json));
  } catch {
    return {};
  }
}
