import type { Step } from '../../../rules/records.ts';
import { STEP_MAX_INTERVAL_MS, STEP_MAX_REPEAT } from '../../../rules/steps.ts';
import { clamp, numberOr } from '../../../rules/values.ts';

/** How often a kind of step runs by itself each time, and where the step keeps that. */
export interface Repeats {
  read(step: Step): Repeated;
  /** The largest count that its field takes. */
  most(step: Step): number;
  withCount(step: Step, typed: string): Step;
  /** Absent where what the step drives has its own pace. */
  withInterval?(step: Step, typed: string): Step;
}

export interface Repeated {
  count: number;
  /** Between two runs. */
  seconds: number;
}

/** Of most kinds. */
export const REPEATS = {
  read: ({ repeat, stepIntervalMs }) => ({
    count: clamp(Number.parseInt(String(repeat), 10) || 1, 1, STEP_MAX_REPEAT),
    seconds: clamp(Math.round(numberOr(stepIntervalMs, 0)), 0, STEP_MAX_INTERVAL_MS) / 1000,
  }),
  most: () => STEP_MAX_REPEAT,
  withCount: (step, typed) => ({ ...step, repeat: typed }),
  withInterval: (step, typed) => ({ ...step, stepIntervalMs: Math.round((Number.parseFloat(typed) || 0) * 1000) }),
} satisfies Repeats;
