import { readdirSync } from 'node:fs';

/** What lies in a folder. None when it isn't there or can't be read. */
export function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}
