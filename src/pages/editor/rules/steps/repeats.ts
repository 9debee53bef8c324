import type { Step } from '../../../../rules/records.ts';
import { STEP_MAX_INTERVAL_MS, STEP_MAX_REPEAT, stepIntervalMs, stepRepeat } from '../../../../rules/steps.ts';
import { clamp, numberOr } from '../../../../rules/values.ts';

/** How often a kind of step runs by itself each time, and where the step keeps that. */
export interface Repeats {
  read(step: Step): Repeated;
  /** The largest count that its field takes. */
  most(step: Step): number;
  withCount(step: Step, count: number): Step;
  /** Absent where what the step drives has its own pace. */
  withInterval?(step: Step, seconds: number): Step;
}

export interface Repeated {
  count: number;
  /** Between two runs. */
  seconds: number;
}

export const MOST_SECONDS = STEP_MAX_INTERVAL_MS / 1000;

/** How most kinds of steps repeat. */
export const REPEATS = {
  read: (step) => ({ count: stepRepeat(step), seconds: stepIntervalMs(step) / 1000 }),
  most: () => STEP_MAX_REPEAT,
  withCount: (step, count) => ({ ...step, repeat: count }),
  withInterval: (step, seconds) => ({ ...step, stepIntervalMs: Math.round(seconds * 1000) }),
} satisfies Repeats;

/**
 * Of steps that send to a game: without a pause it gets the whole amount at once, with one it is sent so many times.
 * `amountMax`: the most that the game takes at once.
 */
export function gameRepeats(amountMax: (step: Step) => number): Repeats {
  const atOnce = webGameRepeats(amountMax);
  const of = (step: Step): Repeats => (stepIntervalMs(step) > 0 ? REPEATS : atOnce);
  return {
    read: (step) => of(step).read(step),
    most: (step) => of(step).most(step),
    withCount: (step, count) => of(step).withCount({ ...step, amount: 1 }, count),
    withInterval(step, seconds) {
      const { count } = of(step).read(step);
      const next = REPEATS.withInterval(step, seconds);
      return of(next).withCount({ ...next, amount: 1 }, count);
    },
  };
}

/** Of browser games, which show one thing after the other at their own pace. */
export function webGameRepeats(amountMax: (step: Step) => number): Repeats {
  const most = (step: Step) => Math.min(amountMax(step), STEP_MAX_REPEAT);
  return {
    read: ({ amount }) => ({ count: clamp(Math.trunc(numberOr(amount, 1)), 1, STEP_MAX_REPEAT), seconds: 0 }),
    most,
    withCount({ repeat, ...step }, count) {
      return { ...step, amount: Math.min(count, most(step)) };
    },
  };
}

/** What the button over the repeats says, the finer text first: which one fits is seen on the page. */
export function stepChipLabels({ count, seconds }: Repeated): string[] {
  const times = `×${count >= STEP_MAX_REPEAT ? '1万' : count}`;
  if (seconds === 0) return [times];
  const [fine, coarse] =
    seconds < 60
      ? [`${rounded(seconds, 4)}秒`, `${rounded(seconds, seconds < 10 ? 1 : 0)}秒`]
      : [`${rounded(seconds / 60, 1)}分`, `${rounded(seconds / 60, 0)}分`];
  return [`${times} · ${fine}`, `${times} · ${coarse}`];
}

function rounded(value: number, digits: number): number {
  return Math.round(value * 10 ** digits) / 10 ** digits;
}
