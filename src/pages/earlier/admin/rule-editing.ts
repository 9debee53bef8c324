import { type ReadonlySignal, signal } from '@preact/signals';
import { giftOf, webActionOf } from '../../../rules/editor/web-action.ts';
import { deviceOf, deviceOfSteps } from '../../../rules/steps.ts';
import { numberOr } from '../../../rules/values.ts';
import type { RuleFields } from '../../editor/rules/rule-window/editing.ts';
import { openRule, type RuleDraft } from '../../editor/rules/rule-window/rule-draft.ts';
import { rowOf, type StepRow, stepsIn } from '../../editor/rules/steps/index.ts';
import { saveRule } from '../rules/save-rule.ts';
import { isIdle, minecraftBody } from '../rules/window/minecraft-steps.ts';
import { editSentRule, refuse } from '../rules/window/sent-rule.ts';
import { triggerIn } from '../rules/window/triggers.ts';
import type { AccountRule } from './accounts.ts';

type Draft = RuleDraft & Readonly<{ multiplier: number }>;

export interface Editing extends RuleFields {
  readonly draft: ReadonlySignal<Draft>;
  change(fields: Partial<Draft>): void;
}

const opened = signal<Editing | null>(null);
/** What the rule window shows. Null while it is closed. A push leaves it alone. */
export const openedRule: ReadonlySignal<Editing | null> = opened;

/** `rule`: null for a new one. */
export function openRuleOf(username: string, rule: AccountRule | null): void {
  opened.value = editRule(username, rule);
}

export function newCommand() {
  return rowOf({ type: 'command', command: '' });
}

/** Those that the window shows. All other steps only keep their places. */
export function commandsAmong(steps: readonly StepRow[]): StepRow[] {
  return steps.filter(({ step }) => step.type === 'command' && deviceOfSteps([step]) === 'minecraft');
}

function editRule(username: string, rule: AccountRule | null): Editing {
  const stored = openRule(rule && webActionOf(rule));
  const first: Draft = {
    ...stored,
    steps: commandsAmong(stored.steps).length > 0 ? stored.steps : [...stored.steps, newCommand()],
    multiplier: numberOr(rule?.multiplier, 1) || 1,
  };
  /** False when it was not sent, which the streamer has been told by then. */
  async function send(): Promise<boolean> {
    const { name, image, steps, repeatCount, multiplier, delayMs, intervalMs, ...typed } = fields.draft.value;
    const trigger = triggerIn(typed.trigger);
    fields.isRefused.value = !trigger;
    if (!trigger) return false;
    const { type: triggerType, data: triggerData } = trigger;
    if (triggerType === 'gift' && triggerData.giftMode !== 'coin' && !giftOf({ triggerType, triggerData })) {
      return refuse('ギフト名を入力してください');
    }
    const body = bodyOf(steps);
    const isOther = JSON.stringify(body) !== JSON.stringify(bodyOf(first.steps));
    const device = isOther ? body.device : deviceOf(stored.rule ?? body);
    if (device === 'minecraft' && isIdle(body)) return refuse('コマンドを1つ以上入力してください');
    return saveRule(username, {
      // A save replaces the whole rule, and there may be more to it than this page shows.
      ...rule,
      ...(isOther && body),
      name: name.trim(),
      triggerType,
      triggerData,
      repeatCount,
      multiplier,
      delayMs,
      intervalMs,
      actionImage: image,
      setId: rule?.setId ?? null,
    });
  }

  const fields = editSentRule(first, send, () => {
    if (opened.value === fields) opened.value = null;
  });
  return fields;
}

/** What the rule does, and what runs it: with a new command it may be more than one device. */
function bodyOf(rows: readonly StepRow[]) {
  const body = minecraftBody(stepsIn(rows));
  return { ...body, device: deviceOfSteps(body.steps) };
}
