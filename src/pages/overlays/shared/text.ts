import { textOf } from '../../../rules/text.ts';
import { numberOr } from '../../../rules/values.ts';

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/**
 * A value as text for markup: between tags, or in an attribute in double quotes. The single quote stays as it is.
 */
export function esc(value: unknown): string {
  return textOf(value ?? '').replace(/[&<>"]/g, (character) => ENTITIES[character] ?? character);
}

const GROUPS = new Intl.NumberFormat('en-US');

/** 12345 as "12,345". What is no number shows as 0. */
export function fmtInt(value: unknown): string {
  return GROUPS.format(numberOr(value, 0));
}
