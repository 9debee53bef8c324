/**
 * Which rules an event sets off, how often they run, and the sums behind coins, streaks, multipliers and roulettes. The
 * member site runs the same library, so that both give the same answer for the same event.
 */

export { normalizeTiktokId } from '../live/tiktok-id.ts';
export {
  activeMultiplier,
  alignCumulativeLatches,
  coinCumulativeFires,
  type MultiplierState,
  type MultiplierTargets,
  normMultTargets,
  planMultiplier,
} from './coins.ts';
export {
  normalizeRouletteItems,
  ROULETTE_ITEM_NAME_MAX,
  ROULETTE_ITEMS_MAX,
  rouletteDisplayOf,
  rouletteItemChances,
  rouletteItemKey,
  rouletteItemKeyId,
  rouletteModeOf,
} from './roulette-items.ts';
export {
  pickRouletteItem,
  pickRouletteWinner,
  planRouletteQueue,
  ROULETTE_GAP_MS,
  ROULETTE_GRACE_MS,
  rouletteSeconds,
} from './roulette-spins.ts';
export { comboDelta, comboFinalCount, comboFinalLooksDuplicate, comboFinalRest } from './streaks.ts';
export { type EventKind, type LiveCounts, planRuns, type TriggerData, toTriggerData } from './trigger-data.ts';
export {
  COIN_SOURCES,
  type CoinSource,
  type CoinsBySource,
  coinSourceMatches,
  coinSourceOfEvent,
  emptyCoinsBySource,
  followerKey,
  followRepeatOf,
  matchActions,
  normalizeGiftName,
  pickGiftName,
  ruleMatcher,
  SUPERCHAT_NAMES,
  TRIGGER_TYPES,
  type TriggerType,
  triggerTypeOf,
} from './triggers.ts';
