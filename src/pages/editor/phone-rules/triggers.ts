import type { GameTrigger } from '../../../rules/editor/browser-games.ts';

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
