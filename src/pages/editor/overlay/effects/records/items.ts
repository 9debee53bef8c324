import { MAX_ITEMS, MAX_URLS } from '../../../../../rules/matching/effects.ts';
import type { CaptchaCard } from '../../overlay-cards/index.ts';
import { fitFrame } from '../stage/fit.ts';
import { type EffectItem, type MediumKind, newItem } from './effect.ts';
import { changeItems, edited, selectedItem } from './opened.ts';
import { say } from './requests.ts';

export const TOO_MANY_ITEMS = `1つの演出に入れられるのは ${MAX_ITEMS} 個までです。`;
const TOO_MANY_VIDEOS = `動画は1つの行に ${MAX_URLS} 本までです。`;

export function findItem(key: number | null): EffectItem | undefined {
  return edited.peek()?.items.find((item) => item.key === key);
}

/** Where no further item fits, the streamer is told. */
export function hasRoom(): boolean {
  const isFull = (edited.peek()?.items.length ?? MAX_ITEMS) >= MAX_ITEMS;
  if (isFull) say(TOO_MANY_ITEMS);
  return !isFull;
}

export function hasRoomForVideo({ urls = [] }: EffectItem): boolean {
  if (urls.length < MAX_URLS) return true;
  say(TOO_MANY_VIDEOS);
  return false;
}

export function addItem(item: EffectItem, place?: number): void {
  changeItems((items) => [...items.slice(0, place), item, ...items.slice(place ?? items.length)]);
  selectedItem.value = item.key;
}

/** An effect poses one captcha: another one takes its place. */
export function addCaptcha(card: CaptchaCard): void {
  const item = { ...newItem('captcha'), ...(card === 'captcha-icon' && { card }) };
  const former = edited.peek()?.items.find(({ kind }) => kind === 'captcha');
  if (former) {
    changeItems((items) => items.map((one) => (one.key === former.key ? item : one)));
    selectedItem.value = item.key;
  } else if (hasRoom()) {
    addItem(item);
  }
}

/** There is no question before it: undo brings it back. */
export function removeItem(key: number): void {
  const items = edited.peek()?.items ?? [];
  const place = items.findIndex((item) => item.key === key);
  if (place === -1) return;
  const others = items.filter((item) => item.key !== key);
  changeItems(() => others);
  if (selectedItem.peek() === key) selectedItem.value = (others[place] ?? others.at(-1))?.key ?? null;
  say('消しました（↶ 戻すで戻せます）');
}

/** The opening and the closing clip go with the last video that they were made for. */
export function withoutVideo({ urls = [], names = [], ...item }: EffectItem, place: number): EffectItem {
  const isOther = (_: string, index: number) => index !== place;
  const left = { ...item, urls: urls.filter(isOther), names: names.filter(isOther) };
  if (left.urls.some((url) => url.startsWith('/fx-lib/battle/'))) return left;
  const { introUrl: _, outroUrl: __, ...rest } = left;
  return rest;
}

export function removeVideo(former: EffectItem, place: number): void {
  changeItems((items) => items.map((item) => (item.key === former.key ? withoutVideo(item, place) : item)));
  void fitFrame(former.key, former);
}

/** A file that is stored, or something that the member site has ready. */
export interface Medium {
  kind: MediumKind;
  url: string;
  name: string;
  bg?: 'alpha' | 'green';
  volume?: number;
  introUrl?: string;
  outroUrl?: string;
}

/** A video is one more to choose from. A picture or a sound takes the place of the last one. */
export function withMedium(item: EffectItem, { kind: _, url, name, volume, ...rest }: Medium): EffectItem {
  if (item.kind !== 'video') return { ...item, url, name };
  const { urls = [], names = [] } = item;
  return {
    ...item,
    ...rest,
    ...(volume !== undefined && urls.length === 0 && { volume }),
    urls: [...urls, url],
    names: [...urls.map((_url, place) => names[place] ?? ''), name],
  };
}

/** Puts it into the item, or into a new one. Gives the key of the item, or null when there is no room. */
export function takeMedium(medium: Medium, key: number | null): number | null {
  const wanted = key === null ? undefined : findItem(key);
  if (key !== null && !wanted) return null;
  // Its clips would otherwise stand around the item's other videos.
  const isApart = Boolean(medium.introUrl && wanted?.urls?.length);
  if (!wanted || isApart) {
    if (!hasRoom()) return null;
    const item = withMedium(newItem(medium.kind), medium);
    addItem(item);
    void fitFrame(item.key);
    return item.key;
  }
  if (medium.kind === 'video' && !hasRoomForVideo(wanted)) return null;
  changeItems((items) => items.map((item) => (item === wanted ? withMedium(item, medium) : item)));
  void fitFrame(wanted.key, wanted);
  return wanted.key;
}
