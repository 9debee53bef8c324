import type { Action, Step, Steps } from './records.ts';
import { asList, clamp, countOf, isRecord, numberOr } from './values.ts';

/** What the steps of a rule ask for, read alike wherever they run. */

export const STEP_MAX_REPEAT = 10_000;
export const STEP_MAX_INTERVAL_MS = 600_000;

/** How often a step repeats itself in each pass of its rule. */
export function stepRepeat(step: Step): number {
  return clamp(Math.round(countOf(step.repeat)), 1, STEP_MAX_REPEAT);
}

/** The pause between a step's own repeats. */
export function stepIntervalMs(step: Step): number {
  return clamp(Math.round(numberOr(step.stepIntervalMs, 0)), 0, STEP_MAX_INTERVAL_MS);
}

export function cmdStepNeedsLoop(step: Step): boolean {
  return step.type === 'command' && stepRepeat(step) > 1;
}

const ORDERED_TYPES: readonly unknown[] = ['wait', 'goal', 'win', 'roulette', 'multiplier', 'game'];

/** Whether the steps must run one by one. If not, a Minecraft rule sends its commands as one list. */
export function needsOrder(steps: Steps | undefined): boolean {
  return stepsOf(steps).some((step) => ORDERED_TYPES.includes(step.type) || cmdStepNeedsLoop(step));
}

/** Where a rule runs. The member site writes "default" for Minecraft. */
export function deviceOf({ device }: Pick<Action, 'device'>): string {
  return device === 'default' ? 'minecraft' : device || 'minecraft';
}

/** Whether a rule can send commands to the game server: then the game also shows who set it off. */
export function reachesMinecraft(rule: Pick<Action, 'device' | 'steps'>): boolean {
  const device = deviceOf(rule);
  return device === 'minecraft' || (device === 'mix' && mixHasMinecraftCommand(rule.steps));
}

/** A command without a target is Minecraft's. */
export function mixHasMinecraftCommand(steps: unknown): boolean {
  return stepsOf(steps).some(({ type, target }) => type === 'command' && (!target || target === 'minecraft'));
}

/** The steps of a PC game's rule that may run: nothing of it goes to Minecraft. */
export function gameDeviceSteps(steps: unknown): Step[] {
  return stepsOf(steps).filter(({ type }) => type === 'game' || type === 'wait');
}

/** The steps of a wristband's rule that may run. */
export function pavlokDeviceSteps(steps: unknown): Step[] {
  return stepsOf(steps).filter(({ type }) => type === 'pavlok' || type === 'wait');
}

function stepsOf(steps: unknown): Step[] {
  return asList(steps).filter(isRecord);
}
