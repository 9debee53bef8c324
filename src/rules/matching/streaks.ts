import { countOf, numberOr } from '../values.ts';

/**
 * A viewer who sends one gift again and again makes a streak: events with the running total, which can skip values,
 * repeat and overtake each other, and an end with the final total. These functions say what each event adds, so that
 * every gift counts once.
 */

/** Two ends with the same total within this time look like one that came twice. Honest repeats are 42 s apart or more. */
export const COMBO_DUP_WINDOW_MS = 30_000;

/** The gifts that a running total adds to those already counted, or null when there is nothing new. */
export function comboDelta(total: unknown, counted: unknown): number | null {
  const added = numberOr(total, 0) - numberOr(counted, 0);
  return added > 0 ? added : null;
}

/** The final total of a streak, or the count of a single gift. */
export function comboFinalCount(total: unknown): number {
  return Math.max(1, countOf(total));
}

/** What a streak's end adds. Without a counted part, for a single gift too, that is all of it. */
export function comboFinalRest(total: unknown, counted?: number | null): number | null {
  return counted == null ? comboFinalCount(total) : comboDelta(total, counted);
}

/** For a warning only. It must not change the counting: losing a paid gift is worse than counting one twice. */
export function comboFinalLooksDuplicate(
  previousEnd: Readonly<{ count: number; at: number }> | null | undefined,
  total: unknown,
  now: number,
  windowMs = COMBO_DUP_WINDOW_MS,
): boolean {
  return previousEnd != null && previousEnd.count === numberOr(total, 0) && now - previousEnd.at < windowMs;
}
