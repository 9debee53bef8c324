import type { WebAction } from '../../../../../rules/editor/rules.ts';
import type { Step } from '../../../../../rules/records.ts';
import { withHits } from '../../../../../rules/steps.ts';
import { asList, asRecord, numberOr } from '../../../../../rules/values.ts';
import { keyedText, pageText } from '../../../ui/index.ts';

/** What a rule does when a certain item is drawn. It belongs to the item's place in the list. */
export type Hit = Readonly<{ k: 'win' | 'goal'; d: number } | { k: 'action'; a: number }>;

const OUTCOME_DELTAS = [1, 2, 3, 5, -1, -2, -3];

/** As the value of a choice: "win:2", "action:17", empty for none. */
export function outcomeHitVal(hit: unknown): string {
  const { k, d, a } = asRecord(hit);
  if ((k === 'win' || k === 'goal') && numberOr(d, 0) !== 0) return `${k}:${d}`;
  return k === 'action' && a ? `action:${a}` : '';
}

export function outcomeHitParse(value: string): Hit | null {
  const [, k, text] = /^(win|goal|action):(-?\d+)$/.exec(value) ?? [];
  const number = Number(text);
  if (!number) return null;
  if (k === 'win' || k === 'goal') return { k, d: number };
  return number > 0 ? { k: 'action', a: number } : null;
}

interface HitChoice {
  value: string;
  label: string;
}

/** `edited`: the rule that they belong to, which is never its own hit. */
export function hitChoices(
  current: string,
  rules: readonly Pick<WebAction, 'id' | 'name'>[],
  edited: number | undefined,
): HitChoice[] {
  const choices = [
    { value: '', label: 'なし' },
    ...(['win', 'goal'] as const).flatMap((k) =>
      OUTCOME_DELTAS.map((d) => ({ value: `${k}:${d}`, label: counterLabel(k, d) })),
    ),
    ...rules.flatMap(({ id, name }) =>
      id && id !== edited ? { value: `action:${id}`, label: `アクション「${name || `#${id}`}」` } : [],
    ),
  ];
  return choices.some(({ value }) => value === current)
    ? choices
    : [...choices, { value: current, label: otherLabel(current) }];
}

function counterLabel(k: 'win' | 'goal', d: number): string {
  const name = k === 'win' ? keyedText('（勝ちの数の）Win', 'Win') : pageText('ゴール');
  return `${name} ${d > 0 ? pageText('＋') : '−'}${Math.abs(d)}`;
}

/** Of one that is stored and not offered. */
function otherLabel(value: string): string {
  const hit = outcomeHitParse(value);
  if (!hit) return value;
  return hit.k === 'action' ? `アクション（見つかりません #${hit.a}）` : counterLabel(hit.k, hit.d);
}

export function withHit(step: Step, place: number, hit: Hit | null): Step {
  const hits = Array.from({ length: Math.max(asList(step.hits).length, place + 1) }, (_, index) =>
    index === place ? hit : (asList(step.hits)[index] ?? null),
  );
  return withHits(step, hits);
}

/** The items behind the one that is gone keep theirs. */
export function withoutHit(step: Step, place: number): Step {
  return withHits(
    step,
    asList(step.hits).filter((_, index) => index !== place),
  );
}
