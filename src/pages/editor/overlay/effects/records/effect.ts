import { type EffectOptions, hasPlayable, NAME_MAX, normalizeEffect } from '../../../../../rules/matching/effects.ts';
import type { Trigger } from '../../../../../rules/records.ts';
import { cutText } from '../../../../../rules/text.ts';
import { type Keyed, withKnownKeys, withoutKey } from '../../../saving/row-keys.ts';
import { pageText, TX } from '../../../ui/index.ts';

/**
 * A screen effect: one trigger, and what it then shows and plays. The member site cleans what it is sent, so here nothing
 * is.
 */
export type EffectBody = Readonly<{
  name: string;
  enabled: boolean;
  trigger: Trigger;
  /** The first one is in front, and plays first. */
  items: readonly StoredItem[];
  options: Readonly<Partial<EffectOptions>>;
}>;
/** As the member site lists it. */
export type StoredEffect = EffectBody & Readonly<{ id: number }>;
/** While it is edited. */
export type EditedEffect = Omit<EffectBody, 'items'> & Readonly<{ items: readonly EffectItem[] }>;

/** Each kind has some of the fields. Any may be missing: then the usual value holds. */
export type StoredItem = Readonly<{
  /** One of `ITEM_KINDS`, or of a newer version. */
  kind: string;
  /** Of several videos, each play takes one. */
  urls?: readonly string[];
  names?: readonly string[];
  url?: string;
  name?: string;
  volume?: number;
  bg?: 'normal' | 'alpha' | 'green';
  caption?: string;
  scare?: boolean;
  introUrl?: string;
  outroUrl?: string;
  seconds?: number;
  card?: string;
  /** In percent of the my screen. Absent: all of it. */
  rect?: Frame;
  layer?: 'front' | 'back';
  locked?: boolean;
}>;
export type EffectItem = Keyed<StoredItem>;

export type Frame = Readonly<{ x: number; y: number; w: number; h: number }>;
export type MediumKind = 'video' | 'image' | 'sound';

export const FULL: Frame = { x: 0, y: 0, w: 100, h: 100 };
const NEW_NAME = '新しい演出';
/** The member site's name for one without. */
const NO_NAME = normalizeEffect({}).name;

export function blank(): EditedEffect {
  return {
    name: pageText(NEW_NAME),
    enabled: true,
    trigger: { type: 'gift', data: { giftMode: 'specific', giftName: '' } },
    items: [],
    options: { burst: 'each', busy: 'queue', cooldownSec: 0, cooldownScope: 'all' },
  };
}

/** Nobody has given it a name yet. It may be from before the streamer changed the language. */
export function isUnnamed({ name }: Pick<EditedEffect, 'name'>): boolean {
  return ['', NO_NAME, NEW_NAME, pageText(NEW_NAME)].includes(name);
}

const NEW_ITEMS = {
  video: { urls: [], names: [], volume: 100, bg: 'normal', caption: '', scare: false, rect: FULL, layer: 'front' },
  image: { url: '', name: '', seconds: 3, caption: '', rect: FULL, layer: 'front' },
  sound: { url: '', name: '', volume: 100 },
  wait: { seconds: 1 },
  captcha: {},
} as const;

let lastKey = 0;

export function newItem(kind: keyof typeof NEW_ITEMS): EffectItem {
  return { key: ++lastKey, kind, ...NEW_ITEMS[kind] };
}

/** What is sent of an effect. */
export function bodyOf({ name, enabled, trigger, items, options }: EffectBody): EffectBody {
  return { name, enabled, trigger, items: items.map(withoutKey), options };
}

/** `known`: the items that are on the page already. */
export function editedOf(
  { name, enabled, trigger, items, options }: EffectBody,
  known: readonly EffectItem[] = [],
): EditedEffect {
  // The site cleans what it is sent, but for kinds that only a newer version knows.
  const formOf = (item: StoredItem) => JSON.stringify(normalizeEffect({ items: [item] }).items[0] ?? item);
  return { name, enabled, trigger, items: withKnownKeys(items, known, { newKey: () => ++lastKey, formOf }), options };
}

/** What the member site makes of it. */
export function storedForm(effect: EffectBody): string {
  return JSON.stringify(normalizeEffect(effect));
}

export function copyOf(effect: EffectBody): EffectBody {
  return { ...bodyOf(effect), name: cutText(TX('{x} のコピー', { x: effect.name }), NAME_MAX) };
}

/** There is something to show or to hear. */
export function canPlay({ items }: EffectBody): boolean {
  return hasPlayable({ items });
}
