import type { WebAction } from '../../../../rules/editor/rules.ts';

/** A short mark under a rule's name: what is special about how it runs. */
export interface RuleTag {
  icon: 'rep' | 'gap' | 'delay' | 'hide' | 'off';
  /** Each in a piece of its own, with a line between. */
  texts: readonly string[];
  title: string;
}

export function ruleTags({ repeatCount, intervalMs, delayMs, listHidden, enabled }: WebAction): RuleTag[] {
  const tags: RuleTag[] = [];
  const gap = intervalMs > 0 ? [seconds(intervalMs)] : [];
  if (repeatCount > 1) {
    tags.push({ icon: 'rep', texts: [`×${repeatCount}`, ...gap], title: gap.length ? 'くり返し・間隔' : 'くり返し' });
  } else if (gap.length > 0) {
    tags.push({ icon: 'gap', texts: gap, title: '間隔' });
  }
  if (delayMs > 0) tags.push({ icon: 'delay', texts: [seconds(delayMs)], title: '遅らせる' });
  if (listHidden) {
    tags.push({ icon: 'hide', texts: ['ギフト表'], title: '動きはそのまま。配信のギフト表に出ないだけです' });
  }
  if (!enabled) {
    const title = 'ギフトが来ても動きません（ギフト表にも出ません）。左のスイッチで戻せます';
    tags.push({ icon: 'off', texts: ['OFF'], title });
  }
  return tags;
}

function seconds(ms: number): string {
  return `${ms / 1000}秒`;
}
