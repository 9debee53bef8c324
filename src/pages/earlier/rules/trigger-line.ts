import type { Action } from '../../../rules/records.ts';
import { textOf } from '../../../rules/text.ts';
import { type TriggerLine, triggerLine } from '../../editor/rules/triggers/index.ts';

/** What sets a rule off, in one line. Amounts of coins are said shorter than in the editor. */
export function lineOf(rule: Pick<Action, 'triggerType' | 'triggerData'>): TriggerLine {
  const { giftMode, coinMode, threshold, repeat, min, max } = rule.triggerData;
  if (rule.triggerType !== 'gift' || giftMode !== 'coin') return triggerLine(rule);
  if (coinMode === 'cumulative') {
    return { text: `累計${textOf(threshold ?? '') || '?'}${repeat === 'once' ? '(1回)' : ''}` };
  }
  const [from, to] = [min, max].map((bound) => textOf(bound ?? ''));
  return { text: `単価${from || to ? `${from}〜${to}` : '全ギフト'}` };
}
