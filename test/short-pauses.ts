import { vi } from 'vitest';

const SHORT_MS = 5;

/**
 * Hardly waits before it runs the functions of these names again, and notes how long it should have waited. All other
 * timers stay as they are: a faked clock would also drive the timers of `fetch`.
 */
export function shortenPauses(...names: string[]): number[] {
  const pauses: number[] = [];
  const { setTimeout } = globalThis;
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(((run: () => void, ms: number, ...values: []) => {
    if (!names.includes(run.name)) return setTimeout(run, ms, ...values);
    pauses.push(ms);
    return setTimeout(run, SHORT_MS, ...values);
  }) as typeof setTimeout);
  return pauses;
}
