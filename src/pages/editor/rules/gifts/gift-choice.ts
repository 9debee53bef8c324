import type { PickerGift } from '../../../../rules/editor/rules.ts';
import { searchable, textOf } from '../../../../rules/text.ts';
import { numberOr } from '../../../../rules/values.ts';
import { pageTag } from '../../ui/index.ts';
import type { GiftWish } from './choose-gift.ts';
import { giftKey, idsOf, type KnownGifts } from './known-gifts.ts';

/** Which gifts the window shows, and in which order. */

export const ALL_REGIONS = 'All';

/** Heart Me and Rose, which nearly every set uses. By their ids: each region has its own name for them. */
const PINNED_GIFT_IDS = ['7934', '5655'];

export function shownGifts(gifts: readonly PickerGift[], search: string, region: string): PickerGift[] {
  const wanted = searchable(search.trim());
  const found = gifts.filter((gift) => isOffered(gift, region) && searchable(gift.name).includes(wanted));
  const pinned = PINNED_GIFT_IDS.flatMap((id) => found.find((gift) => idsOf(gift).includes(id)) ?? []);
  return [...pinned, ...found.filter((gift) => !pinned.includes(gift))];
}

export interface Region {
  code: string;
  name: string;
  count: number;
}

/** The regions that a list has gifts for, the largest first. None for a platform whose gifts are the same everywhere. */
export function regionsOf(gifts: readonly PickerGift[], counts: Readonly<Record<string, number>> | null): Region[] {
  const counted: Record<string, number> = { ...counts };
  if (!counts)
    for (const code of gifts.flatMap(({ regions = [] }) => regions)) counted[code] = (counted[code] ?? 0) + 1;
  return Object.entries(counted)
    .filter(([code]) => /^[A-Z]{2}$/.test(code))
    .map(([code, count]) => ({ code, name: regionName(code), count: numberOr(count, 0) }))
    .sort((a, b) => b.count - a.count);
}

/** The region to show. Only a list that names regions can say that there is no such one. */
export function regionIn(regions: readonly Region[], wanted: string): string {
  return regions.length === 0 || regions.some(({ code }) => code === wanted) ? wanted : ALL_REGIONS;
}

let regionNames: Intl.DisplayNames | undefined;

function regionName(code: string): string {
  regionNames ??= new Intl.DisplayNames(pageTag(), { type: 'region', style: 'short' });
  return code === 'GB' ? 'イギリス' : (regionNames.of(code) ?? code);
}

export function isChosenGift(gift: PickerGift, { chosen, chosenId }: GiftWish, { byId }: KnownGifts): boolean {
  const id = textOf(chosenId ?? '');
  const decides = id !== '' && byId.get(id)?.name === chosen;
  return gift.name === chosen && (!decides || idsOf(gift).includes(id));
}

/**
 * What to take for a gift that is no longer offered: the nearest price, then the cheaper one, then the gift itself, which
 * TikTok often sends with a new id, then the more common, older one.
 */
export function retiredSwapCandidate(
  gifts: readonly PickerGift[],
  { name, coins }: PickerGift,
  region: string,
): PickerGift | null {
  const price = numberOr(coins, 0);
  const rankOf = (gift: PickerGift): number[] => {
    const own = numberOr(gift.coins, 0);
    const isItself = giftKey(gift.name) === giftKey(name);
    return [Math.abs(own - price), own, isItself ? 0 : 1, -(gift.regions?.length ?? 0), numberOr(gift.id, 0)];
  };
  const ranked = gifts
    .filter((gift) => gift.id != null && !gift.retired && isOffered(gift, region))
    .map((gift) => ({ gift, rank: rankOf(gift) }))
    .sort((a, b) => a.rank.map((value, place) => value - (b.rank[place] ?? 0)).find((difference) => difference) ?? 0);
  return ranked[0]?.gift ?? null;
}

function isOffered({ regions = [] }: PickerGift, region: string): boolean {
  return region === ALL_REGIONS || regions.length === 0 || regions.includes(region);
}
