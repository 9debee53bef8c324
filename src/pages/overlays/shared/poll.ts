import { isRecord } from '../../../rules/values.ts';

const TIME_LIMIT_MS = 10_000;

export type Answer =
  | { kind: 'data'; data: Readonly<Record<string, unknown>> }
  /** The host answers, but doesn't have this route: the member site is one. */
  | { kind: 'refused' }
  /** No answer, or one that can't be read. The next try may do better. */
  | { kind: 'none' };

/** Reads a data route. Never throws. */
export async function ask(address: string): Promise<Answer> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), TIME_LIMIT_MS);
  try {
    const response = await fetch(address, { cache: 'no-store', signal: limit.signal });
    if (!response.ok) return { kind: 'refused' };
    const data: unknown = await response.json();
    return isRecord(data) ? { kind: 'data', data } : { kind: 'none' };
  } catch {
    return { kind: 'none' };
  } finally {
    clearTimeout(timer);
  }
}
