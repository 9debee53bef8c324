import type { WebAction } from '../../../../rules/editor/rules.ts';
import { giftOf } from '../../../../rules/editor/web-action.ts';
import { isKeyOf, numberOr } from '../../../../rules/values.ts';
import { findGift, type KnownGifts } from '../gifts/index.ts';

export type PriceOrder = 'cheap' | 'high';

/** What costs a viewer the least comes first. Rules that no viewer sets off have no place among these. */
const RANKS = { like: 0, chat: 1, follow: 2, subscribe: 3, gift: 4 };

/** What sets the rule off costs this much, in its own unit. */
function acPrice(rule: WebAction, gifts: KnownGifts): number {
  const { triggerType, triggerData: data } = rule;
  if (triggerType !== 'gift') return numberOr(data.count, 0);
  if (giftOf(rule)) return findGift(gifts, data)?.coins ?? 0;
  return numberOr(data.coinMode === 'cumulative' ? data.threshold : data.min, 0);
}

/** Where two are equal, and behind all others, rules keep the order that they have. */
export function acSorted(rules: readonly WebAction[], order: PriceOrder, gifts: KnownGifts): WebAction[] {
  const places = rules.map((rule) => ({
    rule,
    rank: isKeyOf(RANKS, rule.triggerType) ? RANKS[rule.triggerType] : null,
    price: acPrice(rule, gifts),
  }));
  const direction = order === 'cheap' ? 1 : -1;
  places.sort((a, b) => {
    if (a.rank === null || b.rank === null) return Number(a.rank === null) - Number(b.rank === null);
    return direction * (a.rank - b.rank || a.price - b.price);
  });
  return places.map(({ rule }) => rule);
}

export function sameOrder(one: readonly WebAction[], other: readonly WebAction[]): boolean {
  return one.length === other.length && one.every((rule, place) => rule === other[place]);
}
