import type { Step } from '../../../../rules/records.ts';
import { textOf } from '../../../../rules/text.ts';
import { isKeyOf } from '../../../../rules/values.ts';
import type { StepsBody } from './device-form.ts';
import { repeated, whole } from './minecraft-steps.ts';

/** Each kind of step as it is saved. One without a device or a scene stays: it can be chosen later. */
const SAVED: Readonly<Record<string, (step: Step) => Step>> = {
  command: (step) => repeated({ ...step, parameter: textOf(step.parameter ?? '') || null }),
  wait: (step) => ({ ...step, sec: Math.max(whole(step.sec, 1), 1) }),
};

export function switchbotBody(steps: readonly Step[]): StepsBody {
  // All go to SwitchBot: none has to say so.
  return { steps: steps.map(({ target, ...step }) => switchbotStep(step)), commands: undefined };
}

export function switchbotStep(step: Step): Step {
  return isKeyOf(SAVED, step.type) ? (SAVED[step.type]?.(step) ?? step) : step;
}
