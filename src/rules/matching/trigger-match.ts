/**
 * Which rules an event sets off, how often they run, and the sums behind coins, streaks, multipliers and roulettes. The
 * member site runs the same library, so that both give the same answer for the same event.
 */

export { normalizeTiktokId } from '../tiktok-id.ts';
export {
  activeMultiplier,
  alignCumulativeLatches,
  type CoinFire,
  coinCumulativeFires,
  cumulativeSig,
  GIFT_MULT_MAX_FACTOR,
  GIFT_MULT_MAX_SECONDS,
  GIFT_MULT_MAX_WINDOW_MS,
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
  type RandomSource,
  ROULETTE_GAP_MS,
  ROULETTE_GRACE_MS,
  ROULETTE_SEC_DEF,
  ROULETTE_SEC_MAX,
  ROULETTE_SEC_MIN,
  rouletteSeconds,
} from './roulette-spins.ts';
export {
  COMBO_DUP_WINDOW_MS,
  comboDelta,
  comboFinalCount,
  comboFinalLooksDuplicate,
  comboFinalRest,
} from './streaks.ts';
export {
  type EventKind,
  type LiveCounts,
  type LiveEvent,
  planRuns,
  type RunPlan,
  type TriggerData,
  toTriggerData,
} from './trigger-data.ts';
export {
  COIN_SOURCES,
  type CoinSource,
  type CoinsBySource,
  coinSourceMatches,
  coinSourceOfEvent,
  emptyCoinsBySource,
  FOLLOW_REPEATS,
  type FollowRepeat,
  followerKey,
  followRepeatOf,
  isSuperchatName,
  matchActions,
  matchesTrigger,
  normalizeGiftName,
  pickGiftName,
  type Rule,
  ruleMatcher,
  SUPERCHAT_NAMES,
  TRIGGER_TYPES,
  type TriggerType,
  triggerTypeOf,
} from './triggers.ts';
