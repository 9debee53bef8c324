import { asRecord, clamp, countOf, isRecord, numberOr } from '../values.ts';
import { cleanText, type Effect, hasPlayable, type StoredEffectItem } from './screen-effects.ts';

/**
 * The road of a fire to the screen: the local server tells the member site which effect fires, how often and for whom,
 * and the site builds what its page plays from its own records. So the public page never shows material from here.
 */

/** The most plays that one message can ask for. */
export const MAX_TIMES = 100_000;
export const MAX_HOLD_MS = 600_000;

export type EffectEvent = Readonly<{
  who: Readonly<{ nickname?: string; handle?: string; face?: string }>;
  giftName?: string;
  count?: number;
  /** The price of one gift. */
  giftDiamond?: number;
}>;

/** What the page puts into captions. */
export type EffectVars = { name: string; gift: string; count: number; coins: number };

export type EffectFireMessage = {
  id: number;
  times: number;
  ev: {
    who: { nickname: string; face: string; handle: string };
    giftName: string;
    count: number;
    giftDiamond: number;
  };
  test?: true;
};

export type EffectPayload = {
  id: number;
  /** The effect's place in the list. Of two that play at once, the one with the lower rank is in front. */
  rank: number;
  screen: string;
  times: number;
  busy: string;
  max: number;
  items: readonly StoredEffectItem[];
  vars: EffectVars;
  at: number;
  /** How long a looping video is held between its entry and its exit. */
  durMs?: number;
};

export function effectVars({ who, giftName, count, giftDiamond }: EffectEvent): EffectVars {
  return {
    name: cleanText(who.nickname || who.handle, 60),
    gift: cleanText(giftName, 80),
    count: clamp(countOf(count), 0, 1_000_000),
    coins: clamp(numberOr(giftDiamond, 0) * countOf(count), 0, 1_000_000_000),
  };
}

/** The body of "effect:fire". Face and handle are for the captcha with the sender's picture; no page gets them. */
export function effectFireMessage(effect: Pick<Effect, 'id'>, times: number, event: EffectEvent): EffectFireMessage {
  const { name, gift, count } = effectVars(event);
  return {
    id: effect.id,
    times: playsOf(times),
    ev: {
      who: { nickname: name, face: cleanText(event.who.face, 1000), handle: cleanText(event.who.handle, 60) },
      giftName: gift,
      count,
      giftDiamond: numberOr(event.giftDiamond, 0),
    },
  };
}

function playsOf(times: unknown): number {
  return clamp(Math.round(countOf(times)), 1, MAX_TIMES);
}

/** What the page gets for a message, or null when that names no effect of the list that can play. */
export function payloadFromFireMessage(
  effects: readonly Effect[],
  message: unknown,
  now: number,
): EffectPayload | null {
  if (!isRecord(message)) return null;
  const id = numberOr(message.id, null);
  const rank = effects.findIndex((effect) => effect.id === id);
  const effect = effects[rank];
  if (!effect?.enabled || !hasPlayable(effect)) return null;

  const ev = asRecord(message.ev);
  const event: EffectEvent = {
    who: { nickname: cleanText(asRecord(ev.who).nickname, 60) },
    giftName: cleanText(ev.giftName, 80),
    count: countOf(ev.count),
    giftDiamond: clamp(numberOr(ev.giftDiamond, 0), 0, 1_000_000),
  };
  return buildEffectPayload(effect, playsOf(message.times), event, now, { rank });
}

export function buildEffectPayload(
  effect: Effect,
  times: number,
  event: EffectEvent,
  now: number,
  { rank = 0, durMs = 0 }: { rank?: number; durMs?: number } = {},
): EffectPayload {
  return {
    id: effect.id,
    rank: Number.isInteger(rank) && rank >= 0 ? rank : 0,
    screen: effect.screen,
    times: Math.max(1, Math.round(countOf(times))),
    busy: effect.options.busy,
    max: effect.options.maxQueue,
    // The site poses captchas itself; they are never shown on stream.
    items: effect.items.filter(({ kind }) => kind !== 'captcha'),
    vars: effectVars(event),
    at: now,
    ...(durMs > 0 && { durMs: clamp(Math.round(durMs), 1000, MAX_HOLD_MS) }),
  };
}
