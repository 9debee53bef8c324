import type { GameTrigger } from '../../../../rules/editor/browser-games.ts';
import type { IconName } from '../../ui/index.ts';

export type Cause = GameTrigger['type'];
type TriggerOf<Kind extends Cause> = { [One in Kind]: GameTrigger & { type: One } }[Kind];

interface CauseKind<Kind extends Cause> {
  /** In a word. */
  label: string;
  icon: IconName;
  /** On one line. */
  text(trigger: TriggerOf<Kind>): string;
  /** Where a new rule begins. */
  first: TriggerOf<Kind>;
}

/** What viewers can do. */
export const CAUSES: { readonly [Kind in Cause]: CauseKind<Kind> } = {
  gift: {
    label: 'ギフト',
    icon: 'gift',
    text: ({ giftName }) => giftName || '（ギフトを選ぶ）',
    first: { type: 'gift', giftMode: 'specific', giftName: '', giftId: null, giftIds: [] },
  },
  coin: {
    label: 'コイン',
    icon: 'coin',
    text: ({ min, max }) => (max === null || max === undefined ? `${min ?? 0}コイン以上` : `${min ?? 0}〜${max}コイン`),
    first: { type: 'coin', coinMode: 'unit_range', min: 100, max: null },
  },
  like: {
    label: 'いいね',
    icon: 'heart',
    text: ({ every }) => `いいね ${every || 1} ごと`,
    first: { type: 'like', every: 100 },
  },
  follow: {
    label: 'フォロー',
    icon: 'follow',
    text: ({ every }) => `フォロー ${every || 1}人ごと`,
    first: { type: 'follow', every: 1 },
  },
};

/** A newer site may know more of them. */
export const isCause = (type: string | undefined): type is Cause => Object.hasOwn(CAUSES, type ?? '');

/** What a viewer does, on one line. */
export function triggerText(trigger: GameTrigger | undefined): string {
  return trigger && isCause(trigger.type) ? textOf(trigger.type, trigger) : '（未設定）';
}

function textOf<Kind extends Cause>(kind: Kind, trigger: TriggerOf<Kind>): string {
  return CAUSES[kind].text(trigger);
}
