import { signal } from '@preact/signals';
import type { PickerGift } from '../../../../rules/editor/rules.ts';
import { SUPERCHAT_NAMES } from '../../../../rules/matching/trigger-match.ts';
import { each, idOf, listOf, maybe, nameOf, number, recordOf, shaped, text, yesOrNo } from '../../../../rules/shape.ts';
import { textOf } from '../../../../rules/text.ts';
import { isRecord, numberOr } from '../../../../rules/values.ts';
import { boot } from '../../boot.ts';
import { place } from '../../frame/place.ts';
import { noteRead } from '../../saving/line.ts';
import { type Answer, ask, askFor } from '../../saving/request.ts';
import { createStore, type Store } from '../../saving/store.ts';
import { retiredSwapCandidate } from './gift-choice.ts';
import { giftRegion } from './gift-region.ts';
import { idsOf, NO_GIFTS, withIds, withList, withNames } from './known-gifts.ts';

/** The gifts of one platform, as they are offered. */
export interface GiftList {
  /** The cheapest first. */
  gifts: readonly PickerGift[];
  /** When the list was last brought up to date. */
  updatedAt: string | null;
  /** How many gifts each region has, where the answer says so. */
  regionCounts: Readonly<Record<string, number>> | null;
}

export type GiftTab = 'tiktok' | 'youtube' | 'kick';

interface Tab {
  name: GiftTab;
  label: string;
  hasRegions: boolean;
}

/** Twitch has no gifts: its bits are chosen by amount. */
export function giftTabs(): Tab[] {
  const tabs: (Tab & { isOn: boolean })[] = [
    { name: 'tiktok', label: 'TikTok', hasRegions: true, isOn: true },
    { name: 'youtube', label: 'YouTube', hasRegions: true, isOn: boot.STUDIO_ALT_PLATFORM },
    { name: 'kick', label: 'Kick', hasRegions: false, isOn: boot.STUDIO_KICK },
  ];
  return tabs.filter(({ isOn }) => isOn);
}

/** Each time that the page loads it is TikTok's. */
export const giftTab = signal<GiftTab>('tiktok');
export const knownGifts = signal(NO_GIFTS);

/** Belongs to the address that it was read from, which names platform and region. */
const list: Store<GiftList> = createStore(readList, () => readNow(list.owner.peek()));
export const { value: giftList, state: giftListState } = list;

/** Makes it the list of the platform and region that are chosen. True when it is there. */
export async function loadGifts(): Promise<boolean> {
  const address = addressOf(giftTab.peek(), giftRegion.peek());
  return isThere(address) || readNow(address);
}

/**
 * The streamer's own press: the list of all TikTok gifts is fetched anew, and not only asked for here. Not `forced`, it
 * is fetched only when it has grown old.
 */
export async function refreshGifts(forced = true): Promise<boolean> {
  const { ok } =
    giftTab.peek() === 'tiktok' && place.inProgram
      ? await ask('POST', '/api/catalog/refresh', { body: { force: forced } })
      : { ok: true };
  return (await readGifts()) && ok;
}

/** Also when the list is there: a live brings gifts that were not known. */
export function readGifts(): Promise<boolean> {
  return readNow(addressOf(giftTab.peek(), giftRegion.peek()));
}

async function readNow(address: string): Promise<boolean> {
  const isRead = await list.read(address);
  if (isRead && isTiktok(address)) {
    ownGifts = addOwn(address);
    if (!hasAll && !giftList.peek()?.updatedAt) void fetchAll();
  }
  return isRead;
}

let hasAll = !place.inProgram;

/** Who is new here has only the few gifts that ship with the program, until the member site has sent the others. */
async function fetchAll(): Promise<void> {
  // The list is read anew meanwhile.
  hasAll = true;
  hasAll = await refreshGifts(false);
  noteRead(fetchAll, { ok: hasAll, status: 0 });
}

let ownGifts: Promise<void> | null = null;

/** For whoever takes a gift that isn't known for one that has ended. */
export async function ownGiftsRead(): Promise<void> {
  await ownGifts;
}

/** Only the member site knows the streamer's own gifts, and it may take its time: the window opens without them. */
async function addOwn(address: string) {
  const mine = await askFor('/api/gifts/mine', giftsIn);
  noteRead(addOwnAgain, mine);
  if (!mine.ok) return;
  knownGifts.value = withIds(withNames(knownGifts.peek(), mine.data), mine.data);
  const { value } = giftList;
  if (value && isThere(address)) list.set({ ...value, gifts: withOwn(value.gifts, mine.data) });
}

const addOwnAgain = () => addOwn(list.owner.peek());

function isThere(address: string): boolean {
  return list.owner.peek() === address && giftListState.peek().is === 'there';
}

function isTiktok(address: string): boolean {
  return !address.includes('platform=');
}

/** What a rule could answer in place of a gift that TikTok has ended. */
export function swapFor(ended: PickerGift): PickerGift | null {
  if (giftTab.value !== 'tiktok' || !giftList.value) return null;
  return retiredSwapCandidate(giftList.value.gifts, ended, giftRegion.value);
}

function addressOf(tab: GiftTab, region: string): string {
  const query = new URLSearchParams();
  if (tab !== 'tiktok') query.set('platform', tab);
  if (tab !== 'kick' && region !== 'All') query.set('region', region);
  return query.size > 0 ? `/api/gifts?${query}` : '/api/gifts';
}

async function readList(address: string): Promise<Answer<GiftList>> {
  const answer = await askFor(address, (data: Fields) => data);
  if (!answer.ok) {
    const { error } = answer.data;
    // Here it is a sentence for the streamer: the platform's list can't be had.
    return answer.status === 200 && typeof error === 'string' ? { ...answer, message: error } : answer;
  }
  const { updatedAt, regionCounts } = answer.data;
  const gifts = giftsIn(answer.data);
  knownGifts.value = withList(knownGifts.peek(), gifts);
  return {
    ...answer,
    data: {
      // These are chosen by amount.
      gifts: gifts.filter(({ name }) => !SUPERCHAT_NAMES.includes(name)),
      updatedAt: typeof updatedAt === 'string' ? updatedAt : null,
      regionCounts: isRecord(regionCounts) ? (regionCounts as Record<string, number>) : null,
    },
  };
}

type Fields = Readonly<Record<string, unknown>>;

const GIFT = recordOf<PickerGift>({
  id: maybe(idOf),
  name: nameOf,
  coins: maybe(number),
  ...each(maybe(yesOrNo), 'unknownPrice', 'retired'),
  img: maybe(text),
  regions: maybe(listOf(text)),
  giftIds: maybe(listOf(idOf)),
});

export function giftsIn({ gifts }: Fields): readonly PickerGift[] {
  return shaped(listOf(GIFT), gifts);
}

/** With the streamer's own gifts, which are on nobody else's list. */
function withOwn(gifts: readonly PickerGift[], mine: readonly PickerGift[]): readonly PickerGift[] {
  const known = new Set(gifts.flatMap(idsOf));
  const added = mine.filter(({ id }) => {
    const key = textOf(id ?? '');
    return key && !known.has(key) && known.add(key);
  });
  if (added.length === 0) return gifts;
  return [...gifts, ...added].sort((a, b) => numberOr(a.coins, 0) - numberOr(b.coins, 0));
}
