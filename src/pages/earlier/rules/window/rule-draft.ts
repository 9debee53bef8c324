import { webActionOf } from '../../../../rules/editor/web-action.ts';
import type { Action, Trigger } from '../../../../rules/records.ts';
import { deviceOf } from '../../../../rules/steps.ts';
import { type ReadyPart, stepsFrom } from '../../../editor/rules/ready-parts/parts.ts';
import { openRule as openWebRule, type RuleDraft } from '../../../editor/rules/rule-window/rule-draft.ts';
import { rowOf, type StepRow, stepsIn } from '../../../editor/rules/steps/index.ts';
import { formOf } from './devices.ts';

export type Draft = RuleDraft &
  Readonly<{
    /** What runs the steps that are shown. */
    device: string;
    /** The steps of the devices that were chosen before. They are there again when their device is. */
    others: Readonly<Record<string, readonly StepRow[]>>;
  }>;

export function openRule(stored: Action | null): Draft {
  const draft = openWebRule(stored && webActionOf(stored));
  const device = stored ? deviceOf(stored) : 'minecraft';
  const trigger = stored ? draft.trigger : { ...draft.trigger, likeCount: '5' };
  return { ...draft, device, trigger, others: {} };
}

export function withDevice({ device, steps, others }: Draft, chosen: string): Partial<Draft> {
  if (chosen === device) return {};
  return { device: chosen, steps: others[chosen] ?? [], others: { ...others, [device]: steps } };
}

/** What a ready-made rule does comes behind the own steps, and the rest of it where this rule has nothing yet. */
export function withPart(draft: Draft, part: ReadyPart): Partial<Draft> {
  const { device, others, steps } = { ...draft, ...withDevice(draft, part.device) };
  return {
    device,
    others,
    steps: [...steps, ...stepsFrom(part).map(rowOf)],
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
  const before = partsOf(opened, opened.trigger.stored).map((part) => JSON.stringify(part));
  const parts = partsOf(draft, trigger);
  return Object.assign({}, stored, ...parts.filter((part, place) => !stored || JSON.stringify(part) !== before[place]));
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
    { device, ...formOf(device)?.bodyOf(stepsIn(steps)) },
  ];
}
