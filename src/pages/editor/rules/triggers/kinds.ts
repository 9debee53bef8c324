import type { TriggerType } from '../../../../rules/matching/trigger-match.ts';
import type { IconName } from '../../ui/index.ts';

/** What sets rules off, in a word, in the order in which it is offered. */
export const TRIGGER_KINDS: Readonly<Record<TriggerType, { label: string; icon: IconName }>> = {
  gift: { label: 'ギフト', icon: 'gift' },
  subscribe: { label: 'サブスク', icon: 'star' },
  like: { label: 'いいね', icon: 'heart' },
  follow: { label: 'フォロー', icon: 'follow' },
  chat: { label: 'コメント', icon: 'comment' },
  custom: { label: 'カスタム', icon: 'sparkles' },
};
