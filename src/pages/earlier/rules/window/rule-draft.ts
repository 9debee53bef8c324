import { webActionOf } from '../../../../rules/editor/web-action.ts';
import type { Action, Trigger } from '../../../../rules/records.ts';
import { deviceOf } from '../../../../rules/steps.ts';
import { type ReadyPart, stepsFrom } from '../../../editor/rules/ready-parts/parts.ts';
import { openRule as openWebRule, type RuleDraft } from '../../../editor/rules/rule-window/rule-draft.ts';
import { rowOf, type StepRow, stepsIn } from '../../../editor/rules/steps/index.ts';
import { formOf } from './devices.ts';
import { bodyIn, isMixed, withTarget } from './mixed-steps.ts';

export type Draft = RuleDraft &
  Readonly<{
    /** Whose list of steps is shown. */
    device: string;
    /** The steps of the devices that were chosen before. They are there again when their device is. */
    others: Readonly<Record<string, readonly StepRow[]>>;
  }>;

export function openRule(stored: Action | null): Draft {
  const draft = openWebRule(stored && webActionOf(stored));
  const device = listFor(stored ? deviceOf(stored) : 'minecraft');
  const trigger = stored ? draft.trigger : { ...draft.trigger, likeCount: '5' };
  return { ...draft, device, trigger, others: {} };
}

/** Whose list shows the steps of a rule. */
function listFor(device: string): string {
  return device === 'mix' ? 'minecraft' : device;
}

/** By hand. A save keeps only the list that is shown, so what is for several devices, or couldn't be seen, goes along. */
export function withDevice(draft: Draft, chosen: string): Partial<Draft> {
  const { device, steps, others } = draft;
  if (chosen === device) return {};
  if (!formOf(device) || isMixed(device, stepsIn(steps))) return withStepsTaken(draft, chosen);
  return { device: chosen, steps: others[chosen] ?? [], others: { ...others, [device]: steps } };
}

/** The steps that are shown join those of another device. */
function withStepsTaken({ device, steps, others }: Draft, chosen: string): Partial<Draft> {
  const taken = steps.map(({ key, step }) => ({ key, step: withTarget(device, step) }));
  return { device: chosen, steps: [...(others[chosen] ?? []), ...taken], others: { ...others, [device]: [] } };
}

/**
 * What a ready-made rule does comes behind the own steps, whatever runs those, and the rest of it where this rule has
 * nothing yet.
 */
export function withPart(draft: Draft, part: ReadyPart): Partial<Draft> {
  const isForShown = part.device === 'mix' || isMixed(draft.device, stepsIn(draft.steps));
  const chosen = isForShown && formOf(draft.device) ? draft.device : listFor(part.device);
  const { device, others, steps } = { ...draft, ...(chosen !== draft.device && withStepsTaken(draft, chosen)) };
  const added = stepsFrom(part).map((step) => rowOf(device === 'minecraft' ? step : withTarget('minecraft', step)));
  return {
    device,
    others,
    steps: [...steps, ...added],
    name: draft.name.trim() ? draft.name : part.name,
    description: draft.description.trim() ? draft.description : part.description,
    image: draft.image || part.image || null,
  };
}

/**
 * A save replaces the whole rule. So it is sent as it is stored by now, with what was changed here over it: all else is
 * kept, also what this page doesn't know of. `stored`: null for a new rule. `opened`: what the draft began with.
 */
export function ruleToSave(draft: Draft, trigger: Trigger, stored: Action | null, opened: Draft): object {
  const before = textsOf(opened);
  const parts = partsOf(draft, trigger);
  return Object.assign({}, stored, ...parts.filter((part, place) => !stored || JSON.stringify(part) !== before[place]));
}

/** Whether a save would undo what somebody else has changed since the draft was opened. */
export function wouldUndo(draft: Draft, trigger: Trigger, stored: Action, opened: Draft): boolean {
  const [before, theirs] = [textsOf(opened), textsOf(openRule(stored))];
  return partsOf(draft, trigger)
    .map((part) => JSON.stringify(part))
    .some((text, place) => text !== before[place] && theirs[place] !== before[place] && text !== theirs[place]);
}

function textsOf(opened: Draft): string[] {
  return partsOf(opened, opened.trigger.stored).map((part) => JSON.stringify(part));
}

/** What only makes sense together is one part. */
function partsOf(draft: Draft, { type, data }: Trigger): object[] {
  const { description, image, repeatCount, delayMs, intervalMs, showName, showFirework, device, steps } = draft;
  return [
    { name: draft.name.trim() },
    { description },
    { triggerType: type, triggerData: data },
    { actionImage: image },
    { repeatCount },
    { delayMs },
    { intervalMs },
    { showName },
    { showFirework },
    bodyIn(device, stepsIn(steps)),
  ];
}
