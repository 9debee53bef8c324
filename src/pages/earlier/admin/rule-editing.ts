import { type ReadonlySignal, signal } from '@preact/signals';
import { giftOf, webActionOf } from '../../../rules/editor/web-action.ts';
import { textOf } from '../../../rules/text.ts';
import { numberOr } from '../../../rules/values.ts';
import type { RuleFields } from '../../editor/rules/rule-window/editing.ts';
import { openRule, type RuleDraft } from '../../editor/rules/rule-window/rule-draft.ts';
import { rowOf, stepsIn } from '../../editor/rules/steps/index.ts';
import { saveRule } from '../rules/save-rule.ts';
import { editSentRule, refuse } from '../rules/window/sent-rule.ts';
import { triggerIn } from '../rules/window/triggers.ts';
import type { AccountRule } from './accounts.ts';

/** Its steps are commands alone. */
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

function editRule(username: string, rule: AccountRule | null): Editing {
  const shown = rule && webActionOf(rule);
  const rows = (shown?.commands ?? []).map((command) => rowOf({ type: 'command', command }));
  const first: Draft = {
    ...openRule(shown),
    steps: rows.length > 0 ? rows : [newCommand()],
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
    const commands = commandsIn(steps);
    if (commands.length === 0) return refuse('コマンドを1つ以上入力してください');
    const isOther = JSON.stringify(commands) !== JSON.stringify(commandsIn(first.steps));
    return saveRule(username, {
      // A save replaces the whole rule, and there may be more to it than this page shows.
      ...rule,
      // They would be run in place of the commands.
      ...(isOther && { steps: undefined }),
      name: name.trim(),
      triggerType,
      triggerData,
      commands,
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

function commandsIn(steps: Draft['steps']): string[] {
  return stepsIn(steps).flatMap(({ command }) => textOf(command ?? '').trim() || []);
}
