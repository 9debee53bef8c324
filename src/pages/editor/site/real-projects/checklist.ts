import type { WebAction } from '../../../../rules/editor/rules.ts';
import { isRecord } from '../../../../rules/values.ts';
import { isPlug, type Machines } from './machines.ts';

/** What must be ready before a gift can switch something on. */
export interface Check {
  text: string;
  /** "unknown": it is still being looked up. */
  is: 'done' | 'missing' | 'unknown';
  /** Why it is missing. May be empty. */
  reason: string;
}

type Rule = Pick<WebAction, 'device' | 'steps'>;

/** Null for what isn't read yet. */
export function checklist(machines: Machines | null, rules: readonly Rule[] | null): [Check, Check, Check] {
  const isConnected = machines && machines.problem === '';
  const hasPlug = machines?.all.some(isPlug);
  const { all, none, idle } = realSbSteps(rules ?? []);
  const lacking = none
    ? `プラグが選ばれていない行が ${none} 個あります（行を押して選びます）`
    : `動作が選ばれていない行が ${idle} 個あります（行を押して選びます）`;
  return [
    check('SwitchBot をつなぐ', isConnected, machines?.problem),
    check(
      'プラグを SwitchBot のアプリで登録',
      hasPlug,
      isConnected ? 'SwitchBot のアプリでプラグミニを登録してください' : '',
    ),
    check(
      '行ごとにプラグを選ぶ',
      rules && all > 0 && none + idle === 0,
      all > 0 ? lacking : 'SwitchBot の行がありません',
    ),
  ];
}

function check(text: string, isDone: boolean | null = null, reason = ''): Check {
  if (isDone === null) return { text, is: 'unknown', reason: '' };
  return isDone ? { text, is: 'done', reason: '' } : { text, is: 'missing', reason };
}

/** How many rules switch something, how many of them don't know yet what, and how many not yet what it is to do. */
export function realSbSteps(rules: readonly Rule[]): Record<'all' | 'none' | 'idle', number> {
  const switching = rules
    .map(({ device, steps = [] }) =>
      steps.filter(isRecord).filter(({ type, target }) => type === 'command' && (target || device) === 'switchbot'),
    )
    .filter((steps) => steps.length > 0);
  const lacking = (field: 'deviceId' | 'command') =>
    switching.filter((steps) => steps.some((step) => !step[field])).length;
  return { all: switching.length, none: lacking('deviceId'), idle: lacking('command') };
}
