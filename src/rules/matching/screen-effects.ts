import type { Trigger, TriggerSettings } from '../records.ts';
import { cutText, textOf } from '../text.ts';
import { asList, asRecord, clamp, isKeyOf, isRecord, numberOr } from '../values.ts';
import { COIN_SOURCES, TRIGGER_TYPES } from './triggers.ts';

/**
 * A screen effect: a trigger, and videos, pictures and sounds that the member site then plays on its my-screen page.
 * Effects belong to the account, not to a set.
 */

export const MAX_ITEMS = 20;
/** Videos that one item chooses from. */
export const MAX_URLS = 10;
export const NAME_MAX = 60;
export const CAPTION_MAX = 120;
export const ITEM_KINDS = ['video', 'image', 'sound', 'wait', 'captcha'] as const;
export const EFFECT_TRIGGER_TYPES = TRIGGER_TYPES.filter((type) => type !== 'custom');
/** Effects on these stay stored and are left out everywhere. */
export const RETIRED_TRIGGER_TYPES: readonly string[] = ['battle'];

/** An effect as lists and the live path have it. */
export type Effect = Readonly<{
  id: number;
  name: string;
  enabled: boolean;
  /** The page that shows it. There is only "my". */
  screen: string;
  sort: number;
  trigger: Trigger;
  /** As they were stored, because the member site may play kinds that this version doesn't know. */
  items: readonly StoredEffectItem[];
  options: EffectOptions;
}>;

export type StoredEffectItem = Readonly<Record<string, unknown>>;

export type EffectOptions = Readonly<{
  /** Whether ten gifts at once play it ten times. */
  burst: 'each' | 'once';
  /** What happens when it comes again while it still plays. */
  busy: 'queue' | 'overlap' | 'ignore';
  cooldownSec: number;
  cooldownScope: 'all' | 'user';
  /** How many plays may pile up; 0 is no limit. */
  maxQueue: number;
}>;

/** The first one is in front. A wait parts the stack into groups that are shown one after the other. */
export type EffectItem =
  | (Readonly<{
      kind: 'video';
      urls: readonly string[];
      names: readonly string[];
      name: string;
      volume: number;
      /** "green": the page takes a green background out. */
      bg: 'normal' | 'alpha' | 'green';
      scare: boolean;
      introUrl?: string;
      outroUrl?: string;
    }> &
      Placement)
  | (Readonly<{ kind: 'image'; url: string; name: string; seconds: number }> & Placement)
  | Readonly<{ kind: 'sound'; url: string; name: string; volume: number }>
  | Readonly<{ kind: 'wait'; seconds: number }>
  | Readonly<{ kind: 'captcha'; card?: 'captcha-icon' }>;

type Placement = Readonly<{
  /** In percent of the screen. */
  rect: { x: number; y: number; w: number; h: number };
  /** "{name}", "{gift}", "{count}" and "{coins}" in it are filled in by the page. */
  caption: string;
  layer: 'front' | 'back';
  /** Can't be moved in the editor. */
  locked: boolean;
}>;

/** An effect as it is saved and shared. */
export type EffectDraft = Readonly<{
  name: string;
  enabled: boolean;
  trigger: Trigger;
  items: readonly EffectItem[];
  options: EffectOptions;
}>;

/** Finds the uploaded material that a text refers to. */
export const EFFECT_ASSET_RE = /\/(?:oi|wa|wm)\/[A-Za-z0-9._/-]+/g;

/** The address when it names material of the member site, else "": the public page must load nothing from elsewhere. */
export function cleanUrl(address: unknown): string {
  const url = textOf(address ?? '').trim();
  if (!/^\/(?:oi|wa|wm|audio-library|fx-lib)\/[A-Za-z0-9._%/-]+$/.test(url)) return '';
  // Browsers take "%2e" for a point: "/oi/%2e%2e/logout" would leave the folder.
  return url.replace(/%2e/gi, '.').includes('..') ? '' : url;
}

/** An effect from a screen or a share code in the form in which it may be stored. */
export function normalizeEffect(raw: unknown): EffectDraft {
  const { name, enabled, trigger, items, options } = asRecord(raw);
  return {
    name: cleanText(name, NAME_MAX).trim() || '演出',
    enabled: enabled !== false && enabled !== 0,
    trigger: cleanTrigger(trigger),
    items: asList(items).slice(0, MAX_ITEMS).flatMap(cleanItem),
    options: cleanOptions(options),
  };
}

/** An effect from its stored row, whose `data` is the JSON text of trigger, items and options. */
export function rowToEffect(row: Readonly<Record<string, unknown>>): Effect {
  return effectOf(row, asRecord(parseJson(row.data)));
}

/** The member site's list of effects, as it is stored here. What can't be read is no effect. */
export function parseEffects(json: string): Effect[] {
  return asList(parseJson(json))
    .filter(isRecord)
    .map((entry) => effectOf(entry, entry));
}

/** The trigger stays as it was stored: cleaning would turn a retired type into "gift", and the effect would fire. */
function effectOf(row: Readonly<Record<string, unknown>>, content: Readonly<Record<string, unknown>>): Effect {
  const { type, data } = isRecord(content.trigger) ? content.trigger : { type: 'gift', data: {} };
  return {
    id: numberOr(row.id, 0),
    name: textOf(row.name || '演出'),
    enabled: Boolean(row.enabled),
    screen: textOf(row.screen || 'my'),
    sort: numberOr(row.sort, 0),
    trigger: { type: textOf(type ?? ''), data: asRecord(data) },
    items: asList(content.items).filter(isRecord),
    options: cleanOptions(content.options),
  };
}

function parseJson(json: unknown): unknown {
  try {
    return JSON.parse(textOf(json));
  } catch {
    return null;
  }
}

/** The effect as rule matching takes it. */
export function asAction({ id, trigger }: Effect) {
  return { id, triggerType: trigger.type, triggerData: trigger.data, repeatCount: 1 };
}

/** Whether there is anything to show. An effect without is never fired. */
export function hasPlayable({ items }: Pick<Effect, 'items'>): boolean {
  return items.some(({ kind, url, urls }) => {
    if (kind === 'video') return asList(urls).some(Boolean);
    return kind === 'captcha' || ((kind === 'image' || kind === 'sound') && Boolean(url));
  });
}

/** When the captcha is posed, after the waits before it. Null without a captcha. */
export function captchaDelayMs({ items }: Pick<Effect, 'items'>): number | null {
  let ms = 0;
  for (const { kind, seconds } of items) {
    if (kind === 'captcha') return ms;
    if (kind === 'wait') ms += Math.max(0, numberOr(seconds, 0)) * 1000;
  }
  return null;
}

export function captchaCardOf({ items }: Pick<Effect, 'items'>): 'captcha-icon' | 'captcha' {
  return items.find(({ kind }) => kind === 'captcha')?.card === 'captcha-icon' ? 'captcha-icon' : 'captcha';
}

export function isRetiredEffect({ trigger }: Pick<Effect, 'trigger'>): boolean {
  return RETIRED_TRIGGER_TYPES.includes(trigger.type);
}

function cleanTrigger(raw: unknown): Trigger {
  const { type: rawType, data: rawData } = asRecord(raw);
  const type = oneOf(rawType, EFFECT_TRIGGER_TYPES, 'gift');
  return { type, data: cleanSettings(type, asRecord(rawData)) };
}

function cleanSettings(type: (typeof EFFECT_TRIGGER_TYPES)[number], raw: TriggerSettings): TriggerSettings {
  switch (type) {
    case 'gift':
      return raw.giftMode === 'coin' ? cleanCoins(raw) : cleanGift(raw);
    case 'like':
      return { mode: oneOf(raw.mode, ['total', 'per_user'], 'total'), count: whole(raw.count, 1, 1_000_000, 100) };
    case 'follow': {
      const repeat = raw.followRepeat;
      const followRepeat = repeat === 'every' || repeat === 'forever' ? { followRepeat: repeat } : {};
      return { count: whole(raw.count, 1, 100_000, 1), ...followRepeat };
    }
    case 'subscribe':
      return { mode: oneOf(raw.mode, ['each', 'total'], 'each'), count: whole(raw.count, 1, 100_000, 1) };
    case 'chat':
      return raw.mode === 'all' ? { mode: 'all' } : { mode: 'keyword', keyword: cleanText(raw.keyword, 100) };
  }
}

function cleanGift(raw: TriggerSettings): TriggerSettings {
  const giftImg = cleanText(raw.giftImg, 500);
  const giftIds = asList(raw.giftIds).filter(isGiftId).slice(0, 50);
  return {
    giftMode: 'specific',
    giftName: cleanText(raw.giftName, 100).trim(),
    ...(giftImg && { giftImg }),
    ...(isGiftId(raw.giftId) && { giftId: raw.giftId }),
    ...(giftIds.length > 1 && { giftIds }),
  };
}

function isGiftId(id: unknown): boolean {
  return typeof id === 'string' ? /^\d{1,20}$/.test(id) : Number.isFinite(id);
}

function cleanCoins(raw: TriggerSettings): TriggerSettings {
  if (raw.coinMode === 'cumulative') {
    const coinSource = oneOf(raw.coinSource, COIN_SOURCES, null);
    return {
      giftMode: 'coin',
      coinMode: 'cumulative',
      threshold: whole(raw.threshold, 1, 1_000_000_000, 10_000),
      repeat: oneOf(raw.repeat, ['once', 'step'], 'step'),
      // Without a source, all platforms count.
      ...(coinSource && { coinSource }),
    };
  }
  const min = cleanBound(raw.min);
  const max = cleanBound(raw.max);
  return {
    giftMode: 'coin',
    coinMode: 'unit_range',
    coinSource: oneOf(raw.coinSource, COIN_SOURCES, 'tiktok'),
    ...(min !== null && { min }),
    ...(max !== null && { max }),
  };
}

/** An empty field is no bound. Read as 0, an open upper end would shut out every gift. */
function cleanBound(raw: unknown): number | null {
  const bound = typeof raw === 'string' && raw.trim() === '' ? null : numberOr(raw, null);
  return bound === null ? null : Math.max(0, Math.round(bound));
}

/** Other kinds, from another version, are left out of what is saved here. */
function cleanItem(raw: unknown): EffectItem[] {
  const item = asRecord(raw);
  return isKeyOf(CLEAN_ITEM, item.kind) ? [CLEAN_ITEM[item.kind](item)] : [];
}

const CLEAN_ITEM: Readonly<Record<(typeof ITEM_KINDS)[number], (item: StoredEffectItem) => EffectItem>> = {
  video: cleanVideo,
  image: (item) => ({
    kind: 'image',
    url: cleanUrl(item.url),
    name: cleanText(item.name, 200),
    seconds: within(item.seconds, 0.5, 600, 3),
    ...cleanPlacement(item),
  }),
  sound: ({ url, name, volume }) => ({
    kind: 'sound',
    url: cleanUrl(url),
    name: cleanText(name, 200),
    volume: whole(volume, 0, 100, 100),
  }),
  wait: ({ seconds }) => ({ kind: 'wait', seconds: within(seconds, 0.1, 600, 1) }),
  captcha: ({ card }) => (card === 'captcha-icon' ? { kind: 'captcha', card } : { kind: 'captcha' }),
};

function cleanVideo(item: StoredEffectItem): EffectItem {
  const names = asList(item.names);
  const addresses: unknown[] = Array.isArray(item.urls) ? item.urls : [item.url];
  const videos = addresses
    .map((address, position) => ({ url: cleanUrl(address), name: cleanText(names[position], 200) }))
    .filter(({ url }) => url)
    .slice(0, MAX_URLS);
  // Only prepared effects have an entry and an exit; a video of the streamer's own must not get them.
  const isPrepared = videos.length > 0 && videos.every(({ url }) => url.startsWith('/fx-lib/'));
  const introUrl = isPrepared && cleanUrl(item.introUrl);
  const outroUrl = isPrepared && cleanUrl(item.outroUrl);
  return {
    kind: 'video',
    urls: videos.map(({ url }) => url),
    names: videos.map(({ name }) => name),
    name: cleanText(item.name, 200),
    volume: whole(item.volume, 0, 100, 100),
    ...cleanPlacement(item),
    bg: oneOf(item.bg, ['normal', 'alpha', 'green'], 'normal'),
    scare: Boolean(item.scare),
    ...(introUrl && { introUrl }),
    ...(outroUrl && { outroUrl }),
  };
}

function cleanPlacement({ rect, caption, layer, locked }: StoredEffectItem): Placement {
  const { x, y, w, h } = asRecord(rect);
  return {
    rect: { x: within(x, 0, 100, 0), y: within(y, 0, 100, 0), w: within(w, 1, 100, 100), h: within(h, 1, 100, 100) },
    caption: cleanText(caption, CAPTION_MAX),
    layer: oneOf(layer, ['front', 'back'], 'front'),
    locked: Boolean(locked),
  };
}

function cleanOptions(raw: unknown): EffectOptions {
  const { burst, busy, cooldownSec, cooldownScope, maxQueue } = asRecord(raw);
  return {
    burst: oneOf(burst, ['each', 'once'], 'each'),
    busy: oneOf(busy, ['queue', 'overlap', 'ignore'], 'queue'),
    cooldownSec: within(cooldownSec, 0, 3600, 0),
    cooldownScope: oneOf(cooldownScope, ['all', 'user'], 'all'),
    maxQueue: whole(maxQueue, 0, 10_000, 0),
  };
}

/** A text of one line, at most `max` long. */
export function cleanText(value: unknown, max: number): string {
  // Everything before the blank is a control character.
  return cutText(textOf(value ?? '').replace(/[^ -\uffff]/g, ' '), max);
}

function oneOf<Choice extends string, Default>(
  value: unknown,
  choices: readonly Choice[],
  fallback: Choice | Default,
): Choice | Default {
  return choices.includes(value as Choice) ? (value as Choice) : fallback;
}

/** Null is 0 here, as an emptied field is, and so becomes the least that is allowed. */
function within(value: unknown, min: number, max: number, fallback: number): number {
  return clamp(value === null ? 0 : numberOr(value, fallback), min, max);
}

function whole(value: unknown, min: number, max: number, fallback: number): number {
  return Math.round(within(value, min, max, fallback));
}
