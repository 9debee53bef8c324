import { readFileSync } from 'node:fs';
import { asRecord } from '../rules/values.ts';

/** The record in a file. Empty when the file is missing or damaged. */
export function readJson(path: string): Readonly<Record<string, unknown>> {
  try {
    return asRecord(JSON.parse(readFileSync(path, 'utf8')));
  } catch {
    return {};
  }
}
