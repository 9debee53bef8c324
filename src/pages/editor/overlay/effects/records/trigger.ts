import { normalizeEffect } from '../../../../../rules/matching/effects.ts';
import type { TriggerType } from '../../../../../rules/matching/trigger-match.ts';
import type { Trigger, TriggerSettings } from '../../../../../rules/records.ts';
import { textOf, withCommas } from '../../../../../rules/text.ts';
import { isKeyOf, numberOr } from '../../../../../rules/values.ts';
import { coinSourceOf, readTrigger, type TriggerDraft } from '../../../rules/triggers/index.ts';
import { type IconName, quoted } from '../../../ui/index.ts';
import { type EditedEffect, isUnnamed } from './effect.ts';

const COIN_SOURCES = { tiktok: 'TikTokコイン', bits: 'ビッツ（Twitch）', superchat: 'スーパーチャット（円）' };

/** "coin": an amount of money, whatever the gift. */
type TriggerKey = TriggerType | 'coin';

export const TRIGGER_ICONS: Readonly<Record<TriggerKey, IconName>> = {
  gift: 'gift',
  coin: 'coin',
  subscribe: 'star',
  like: 'heart',
  follow: 'follow',
  chat: 'comment',
  custom: 'film',
};

export function triggerKeyOf({ type, data }: Trigger): TriggerKey | null {
  if (type === 'gift' && data.giftMode === 'coin') return 'coin';
  return isKeyOf(TEXTS, type) ? type : null;
}

/** Not so while it is to be a gift and none is chosen. */
export function hasCause(trigger: Trigger): boolean {
  return triggerKeyOf(trigger) !== 'gift' || giftNameIn(trigger) !== '';
}

/** A trigger in one line, behind its icon. `isName`: it is what somebody has named, and no word to translate. */
export function trigText(trigger: Trigger): { text: string; isName?: boolean } {
  const key = triggerKeyOf(trigger);
  return key ? TEXTS[key](trigger.data) : { text: '' };
}

const FOLLOWS = { every: '（毎回）', forever: '（ずっと1人1回）' };

const TEXTS: Readonly<Record<TriggerKey, (data: TriggerSettings) => { text: string; isName?: boolean }>> = {
  gift: ({ giftName }) => (giftName ? { text: textOf(giftName), isName: true } : { text: '（ギフト未選択）' }),
  coin: (data) => ({ text: coinText(data) }),
  subscribe: ({ mode, count }) => ({
    text: `サブスク${mode === 'total' ? `（累計${numberOr(count, 1)}個ごと）` : ''}`,
  }),
  like: ({ mode, count }) => ({
    text: `いいね ${numberOr(count, 1)}回ごと${mode === 'per_user' ? '（1人で）' : ''}`,
  }),
  follow({ count, followRepeat }) {
    const people = numberOr(count, 1);
    const repeat = isKeyOf(FOLLOWS, followRepeat) ? FOLLOWS[followRepeat] : '';
    return { text: `フォロー${people > 1 ? ` ${people}人ごと` : ''}${repeat}` };
  },
  chat: ({ mode, keyword }) =>
    mode === 'all' ? { text: 'すべてのコメント' } : { text: quoted(textOf(keyword ?? '')), isName: true },
  custom: () => ({ text: '' }),
};

function coinText(data: TriggerSettings): string {
  const source = COIN_SOURCES[coinSourceOf(data)];
  const { coinMode, coinSource, threshold, repeat, min, max } = data;
  if (coinMode === 'cumulative') {
    const whose = coinSource ? `${source}だけ` : 'すべてのサイト';
    return `配信中の合計 ${withCommas(threshold)}（${whose}）${repeat === 'once' ? '・一度きり' : 'ごと'}`;
  }
  return min != null && min === max ? `${source} ちょうど ${min}` : `${source} ${min ?? ''}〜${max ?? ''}`;
}

/**
 * What the form says, as effects have it. The same object as was stored when nothing has changed, and null while the exact
 * amount or the keyword is missing.
 */
export function triggerIn(draft: TriggerDraft): Trigger | null {
  const trigger = readTrigger(draft);
  if (trigger?.type === 'chat' && trigger.data.mode === 'keyword' && !trigger.data.keyword) return null;
  if (!trigger || trigger === draft.stored || triggerKeyOf(trigger) !== 'gift') return trigger;
  const { giftName = '', giftImg, giftId, giftIds } = trigger.data;
  const picture = draft.picked ? draft.picked.img : giftImg;
  return {
    type: 'gift',
    data: {
      giftMode: 'specific',
      giftName,
      ...(picture ? { giftImg: picture } : {}),
      ...(giftId !== undefined && { giftId }),
      ...(giftIds !== undefined && { giftIds }),
    },
  };
}

/** The site keeps what a trigger says in an order of its own. */
export function isSameTrigger(one: Trigger, other: Trigger): boolean {
  // A kind that it no longer knows would be cleaned into a gift.
  const formOf = (trigger: Trigger) => JSON.stringify([trigger.type, normalizeEffect({ trigger }).trigger.data]);
  return one === other || formOf(one) === formOf(other);
}

/** An effect is called after its gift until the streamer gives it a name. */
export function withTrigger(effect: EditedEffect, trigger: Trigger): Partial<EditedEffect> {
  const gift = giftNameIn(trigger);
  const isFree = isUnnamed(effect) || effect.name === giftNameIn(effect.trigger);
  return { trigger, ...(gift && isFree && { name: gift }) };
}

function giftNameIn({ type, data }: Trigger): string {
  return type === 'gift' ? textOf(data.giftName ?? '') : '';
}
