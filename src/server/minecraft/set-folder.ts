import { join } from 'node:path';
import { textOf } from '../../rules/text.ts';

/**
 * The server folder of a set. Whole folders are deleted by this name, so anything but a set's number ends here: an
 * empty one would name the folder of all servers, and a text could lead anywhere.
 */
export function setServerDir(userData: string, setId: number): string {
  if (!Number.isSafeInteger(setId) || setId <= 0) throw new Error(`セットの番号ではありません: ${String(setId)}`);
  return join(userData, 'servers', String(setId));
}

/** The set that a request names; null when it names none. */
export function askedSetId(value: unknown): number | null {
  const setId = Number.parseInt(textOf(value), 10);
  return setId > 0 && Number.isSafeInteger(setId) ? setId : null;
}
