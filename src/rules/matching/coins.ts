import type { TriggerSettings } from '../records.ts';
import { clamp, countOf, isRecord, numberOr } from '../values.ts';
import { COIN_SOURCES, type CoinSource, type CoinsBySource, type Rule } from './triggers.ts';

/**
 * Rules that fire each time the stream's coins pass another multiple of their threshold, and the gift multiplier. What
 * must be remembered from gift to gift stays with the caller.
 */

export type CoinFire = {
  actionId: number;
  /** The multiple that is reached now. The caller keeps it for the next gift. */
  step: number;
  threshold: number;
};

type CoinStepRule = { threshold: number; once: boolean; source: string };

/** What a rule on the coin total asks for, or null for every other rule. */
function coinStepRule(rule: Rule | null): CoinStepRule | null {
  const settings: TriggerSettings = rule?.triggerData ?? {};
  if (rule?.triggerType !== 'gift' || settings.giftMode !== 'coin' || settings.coinMode !== 'cumulative') return null;
  return {
    threshold: numberOr(settings.threshold, 0),
    once: settings.repeat === 'once',
    source: typeof settings.coinSource === 'string' ? settings.coinSource : '',
  };
}

/**
 * The rules whose coins have reached a new step, each at most once: a gift that passes several multiples fires its rule
 * a single time, with the highest.
 */
export function coinCumulativeFires(
  total: number,
  rules: readonly Rule[],
  lastStepOf?: ((ruleId: number) => number | undefined) | null,
  { coinsBySource }: { coinsBySource?: CoinsBySource } = {},
): CoinFire[] {
  const fires: CoinFire[] = [];
  for (const rule of rules) {
    const coins = coinStepRule(rule);
    if (!coins || coins.threshold <= 0) continue;
    const counted = coinsBySource && coins.source ? coinsOf(coins.source, coinsBySource) : total;
    const reached = Math.floor(counted / coins.threshold);
    const step = coins.once ? Math.min(1, reached) : reached;
    if (step > numberOr(lastStepOf?.(rule.id), 0)) fires.push({ actionId: rule.id, step, threshold: coins.threshold });
  }
  return fires;
}

/** A source from a newer version counts nothing here, so that its rule doesn't fire on everybody's money. */
function coinsOf(source: string, coinsBySource: CoinsBySource): number {
  return COIN_SOURCES.includes(source as CoinSource) ? numberOr(coinsBySource[source as CoinSource], 0) : 0;
}

/** The settings of a coin-total rule that its remembered step belongs to. Null for every other rule. */
export function cumulativeSig(rule: Rule | null): string | null {
  const coins = coinStepRule(rule);
  return coins && `${coins.threshold}|${coins.source}|${coins.once ? 'once' : 'step'}`;
}

/**
 * To be called for each gift before `coinCumulativeFires`. A rule that is new, was changed or was not looked at during
 * the previous gift is set to the step that the coins had reached before this gift: what was passed long ago doesn't
 * fire, what this gift passes does.
 *
 * `seq` numbers the gift and `prevSeq` the one before it.
 */
export function alignCumulativeLatches(
  rules: readonly Rule[],
  totalBefore: number,
  coinsBySourceBefore: CoinsBySource | undefined,
  markOf: (ruleId: number) => string | undefined,
  setMark: (ruleId: number, mark: string) => void,
  setLastStep: (ruleId: number, step: number) => void,
  { seq, prevSeq }: { seq?: number | null; prevSeq?: number | null } = {},
): void {
  const options = coinsBySourceBefore ? { coinsBySource: coinsBySourceBefore } : {};
  for (const rule of rules) {
    const settings = cumulativeSig(rule);
    if (settings === null) continue;
    const mark = seq == null ? settings : `${settings}@${seq}`;
    const known = markOf(rule.id);
    if (known !== mark && (seq == null || prevSeq == null || known !== `${settings}@${prevSeq}`)) {
      setLastStep(rule.id, coinCumulativeFires(totalBefore, [rule], null, options)[0]?.step ?? 0);
    }
    setMark(rule.id, mark);
  }
}

export const GIFT_MULT_MAX_FACTOR = 10;
/** The longest that one start asks for. */
export const GIFT_MULT_MAX_SECONDS = 600;
/** The farthest end that starts on top of each other can reach. */
export const GIFT_MULT_MAX_WINDOW_MS = 3_600_000;

/** What a multiplier multiplies: the runs of rules, the coin totals, the viewers' ranking. */
export type MultiplierTargets = { action: boolean; coin: boolean; ranking: boolean };

export type MultiplierState = {
  factor: number;
  targets: MultiplierTargets;
  untilTs: number;
  /** The latest start made a running multiplier longer. */
  extended: boolean;
};

/** Steps from before there were targets multiply rules only. */
export function normMultTargets(targets: unknown): MultiplierTargets {
  if (!isRecord(targets)) return { action: true, coin: false, ranking: false };
  return { action: Boolean(targets.action), coin: Boolean(targets.coin), ranking: Boolean(targets.ranking) };
}

/**
 * The multiplier after a start: the same one again runs longer, any other takes its place. Null for a factor of 1, which
 * starts nothing and leaves a running one alone.
 */
export function planMultiplier(
  current: MultiplierState | null | undefined,
  start: Readonly<{ factor?: unknown; seconds?: unknown; targets?: unknown }>,
  now: number,
): MultiplierState | null {
  const factor = clamp(Math.round(countOf(start.factor)), 1, GIFT_MULT_MAX_FACTOR);
  const ms = clamp(Math.round(countOf(start.seconds)), 1, GIFT_MULT_MAX_SECONDS) * 1000;
  if (factor === 1) return null;
  const targets = normMultTargets(start.targets);
  const running = activeMultiplier(current, now);
  if (running?.factor === factor && sameTargets(running.targets, targets)) {
    const untilTs = Math.min(now + GIFT_MULT_MAX_WINDOW_MS, running.untilTs + ms);
    return { factor, targets, untilTs, extended: true };
  }
  return { factor, targets, untilTs: now + ms, extended: false };
}

function sameTargets(a: MultiplierTargets, b: MultiplierTargets): boolean {
  return a.action === b.action && a.coin === b.coin && a.ranking === b.ranking;
}

/** The multiplier while it runs. At its very end it is over. */
export function activeMultiplier(state: MultiplierState | null | undefined, now: number): MultiplierState | null {
  return state && state.untilTs > now ? state : null;
}
