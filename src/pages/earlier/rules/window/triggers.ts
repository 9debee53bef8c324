import { normalizeGiftName } from '../../../../rules/matching/trigger-match.ts';
import type { Trigger } from '../../../../rules/records.ts';
import { findGift, knownGifts } from '../../../editor/rules/gifts/index.ts';
import { boundsOf } from '../../../editor/rules/triggers/coin-tile.ts';
import { type OfferedTriggers, readTrigger, type TriggerDraft } from '../../../editor/rules/triggers/index.ts';
import { parseNumber } from '../../../editor/ui/index.ts';

/** What can set off a rule that is made here. */
export const OFFERED = {
  kinds: ['gift', 'like', 'follow', 'chat', 'custom'],
  coinModes: ['unit_range', 'cumulative_all'],
  giftNamed(typed, { data }, chosen) {
    const name = normalizeGiftName(typed);
    // Another gift may have the same name, and another price.
    if (chosen && name === normalizeGiftName(chosen.name)) return chosen;
    if (name === normalizeGiftName(data.giftName)) return null;
    const gift = findGift(knownGifts.peek(), { giftName: name });
    // Without an id the rule answers the name.
    return gift && normalizeGiftName(gift.name) === name ? gift : { name: typed };
  },
} satisfies OfferedTriggers;

/** Null when the exact amount is missing. What was not touched comes back as it is stored. */
export function triggerIn(draft: TriggerDraft): Trigger | null {
  const trigger = readTrigger(draft);
  if (!trigger || trigger === draft.stored) return trigger;
  return readTrigger({ ...draft, likeCount: countIn(draft.likeCount), followCount: countIn(draft.followCount) });
}

/** One, when nothing is said that can be counted to. */
function countIn(typed: string): string {
  return String(Math.trunc(parseNumber(typed) ?? 0) || 1);
}

/** Why nothing could ever reach the amount. */
export function refusalOf(draft: TriggerDraft): string | null {
  const { type, giftMode, coinMode } = draft;
  if (type !== 'gift' || giftMode === 'specific') return null;
  if (coinMode === 'cumulative' || coinMode === 'cumulative_all') {
    return (parseNumber(draft.threshold) ?? 0) >= 1 ? null : 'しきい値は1以上で入力してください';
  }
  const { min, max } = boundsOf(readTrigger(draft)?.data ?? {});
  return min !== null && max !== null && min > max ? '単価の下限が上限を超えています' : null;
}
