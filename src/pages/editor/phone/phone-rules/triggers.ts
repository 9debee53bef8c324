import type { GameTrigger } from '../../../../rules/editor/browser-games.ts';
import type { IconName } from '../../ui/index.ts';

export type Cause = GameTrigger['type'];

/** What viewers can do, in a word. */
export const CAUSES: Readonly<Record<Cause, { label: string; icon: IconName }>> = {
  gift: { label: 'ギフト', icon: 'gift' },
  coin: { label: 'コイン', icon: 'coin' },
  like: { label: 'いいね', icon: 'heart' },
  follow: { label: 'フォロー', icon: 'follow' },
};

/** A newer site may know more of them. */
export const isCause = (type: string | undefined): type is Cause => Object.hasOwn(CAUSES, type ?? '');

/** What a viewer does, on one line. */
export function triggerText(trigger: GameTrigger | undefined): string {
  switch (trigger?.type) {
    case 'gift':
      return trigger.giftName || '（ギフトを選ぶ）';
    case 'coin':
      return trigger.max === null || trigger.max === undefined
        ? `${trigger.min ?? 0}コイン以上`
        : `${trigger.min ?? 0}〜${trigger.max}コイン`;
    case 'like':
      return `いいね ${trigger.every || 1} ごと`;
    case 'follow':
      return `フォロー ${trigger.every || 1}人ごと`;
    default:
      return '（未設定）';
  }
}
