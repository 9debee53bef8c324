/**
 * Screen effects: their records, when they fire, and what the member site is told. The same on both sides, so that an
 * effect fires alike whichever of them watches the stream.
 */
export {
  type CoinTotals,
  cumulativeEffectFires,
  type EffectMemory,
  planEffectFires,
  planEffectFiresFromData,
} from './effect-fires.ts';
export {
  buildEffectPayload,
  type EffectPayload,
  effectFireMessage,
  effectVars,
  payloadFromFireMessage,
} from './effect-messages.ts';
export {
  CAPTION_MAX,
  captchaCardOf,
  captchaDelayMs,
  cleanUrl,
  EFFECT_ASSET_RE,
  type Effect,
  type EffectOptions,
  hasPlayable,
  ITEM_KINDS,
  isRetiredEffect,
  MAX_ITEMS,
  MAX_URLS,
  NAME_MAX,
  normalizeEffect,
  parseEffects,
  rowToEffect,
} from './screen-effects.ts';
