import { textOf } from '../../../rules/text.ts';

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/**
 * A value as text for markup: between tags, or in an attribute in double quotes. The single quote stays as it is.
 */
export function esc(value: unknown): string {
  return textOf(value ?? '').replace(/[&<>"]/g, (character) => ENTITIES[character] ?? character);
}
