/**
 * Screen effects: their records, when they fire, and what the member site is told. The same on both sides, so that an
 * effect fires alike whichever of them watches the stream.
 */
export {
  type CoinTotals,
  cumulativeEffectFires,
  type EffectFire,
  type EffectMemory,
  planEffectFires,
  planEffectFiresFromData,
} from './effect-fires.ts';
export {
  buildEffectPayload,
  type EffectEvent,
  type EffectFireMessage,
  type EffectPayload,
  type EffectVars,
  effectFireMessage,
  effectVars,
  MAX_HOLD_MS,
  MAX_TIMES,
  payloadFromFireMessage,
} from './effect-messages.ts';
export {
  asAction,
  CAPTION_MAX,
  captchaCardOf,
  captchaDelayMs,
  cleanUrl,
  EFFECT_ASSET_RE,
  EFFECT_TRIGGER_TYPES,
  type Effect,
  type EffectDraft,
  type EffectItem,
  type EffectOptions,
  hasPlayable,
  ITEM_KINDS,
  isRetiredEffect,
  MAX_ITEMS,
  MAX_URLS,
  NAME_MAX,
  normalizeEffect,
  parseEffects,
  RETIRED_TRIGGER_TYPES,
  rowToEffect,
} from './screen-effects.ts';
