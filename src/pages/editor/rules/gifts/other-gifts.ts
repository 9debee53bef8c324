import { textOf } from '../../../../rules/text.ts';
import { place } from '../../frame/place.ts';
import { noteRead } from '../../saving/line.ts';
import { askFor } from '../../saving/request.ts';
import { type GiftTab, giftsIn, giftTabs, knownGifts, ownGiftsRead, refreshGifts } from './gift-list.ts';
import { giftRegion } from './gift-region.ts';
import { findGift, type GiftRef, hasOtherIds, withIds, withNames } from './known-gifts.ts';

const MOST_IDS = 200;

/** The list of each other platform, once it is asked for. One that has failed is asked for again. */
const others = new Map<GiftTab, Promise<boolean>>();
const askedIds = new Set<string>();
/** Those for which an answer is missing. */
let left: readonly GiftRef[] = [];

/** Looks elsewhere for the gifts that the list at hand lacks: other platforms', and those that TikTok has ended. */
export async function fillOtherGiftNames(wanted: readonly GiftRef[]): Promise<void> {
  await ownGiftsRead();
  const missing = wanted.filter(isMissing);
  if (missing.length === 0) return;
  const platforms = giftTabs().flatMap(({ name }) => (name === 'tiktok' ? [] : name));
  const areRead = await Promise.all([lookupRetiredGifts(missing), ...platforms.map(readOther)]);
  if (areRead.includes(false)) left = [...left, ...missing];
  noteRead(fillLeftNames, { ok: left.length === 0, status: 0 });
}

function isMissing(wanted: GiftRef): boolean {
  const gift = findGift(knownGifts.peek(), wanted);
  return Boolean(wanted.giftName) && (!gift || hasOtherIds(gift, wanted));
}

function fillLeftNames(): Promise<void> {
  const wanted = left;
  left = [];
  return fillOtherGiftNames(wanted);
}

function readOther(platform: GiftTab): Promise<boolean> {
  const known = others.get(platform);
  if (known) return known;
  const reading = askFor(`/api/gifts?platform=${platform}`, giftsIn).then((answer) => {
    if (answer.ok) knownGifts.value = withNames(knownGifts.peek(), answer.data);
    else others.delete(platform);
    return answer.ok;
  });
  others.set(platform, reading);
  return reading;
}

/** False when an answer is missing. */
async function lookupRetiredGifts(wanted: readonly GiftRef[]): Promise<boolean> {
  // Without TikTok's list every gift would seem to have ended.
  if (knownGifts.peek().byId.size === 0) return false;
  const ids = [...new Set(wanted.map(({ giftId }) => textOf(giftId ?? '')))];
  const isUnasked = (id: string) => /^\d+$/.test(id) && !askedIds.has(id) && !knownGifts.peek().byId.has(id);
  if (!ids.some(isUnasked)) return true;
  // The list may be older than the rule, which was made on the phone.
  if (place.inProgram && !(await refreshGifts())) return false;
  const unasked = ids.filter(isUnasked);
  if (unasked.length === 0) return true;
  for (const id of unasked) askedIds.add(id);
  const query = new URLSearchParams({ ids: unasked.slice(0, MOST_IDS).join() });
  const region = giftRegion.peek();
  if (region !== 'All') query.set('region', region);
  const answer = await askFor(`/api/gifts/lookup?${query}`, (found: Record<string, unknown>) =>
    giftsIn(found).map((gift) => ({ ...gift, retired: true })),
  );
  if (answer.ok) knownGifts.value = withIds(knownGifts.peek(), answer.data);
  else for (const id of unasked) askedIds.delete(id);
  return answer.ok;
}
