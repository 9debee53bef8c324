import { alignCumulativeLatches, coinCumulativeFires, cumulativeSig } from './coins.ts';
import { asAction, type Effect, hasPlayable } from './screen-effects.ts';
import { type LiveCounts, type LiveEvent, planRuns, type TriggerData, toTriggerData } from './trigger-data.ts';
import { type CoinsBySource, ruleMatcher, triggerTypeOf } from './triggers.ts';

export type EffectFire = { effect: Effect; times: number };

/** What must be remembered between events. A new stream begins with a new one. */
export type EffectMemory = {
  /** When an effect with a quiet time last fired; for each viewer, if it is theirs. */
  lastFire: Map<string, number>;
  /** Effects that play once for a streak, by effect and viewer: the viewer's present one has had its play. */
  playedStreaks?: Set<string>;
  /** For effects that wait for a coin total, by id: the last step that fired, and the settings it belongs to. */
  cumStep?: Map<number, number>;
  cumSig?: Map<number, string>;
};

export type CoinTotals = Readonly<{ coins: number; bySource: CoinsBySource }>;

/** The effects that an event plays, and how often each. */
export function planEffectFiresFromData(
  effects: readonly Effect[],
  triggerType: string,
  data: TriggerData | null | undefined,
  viewerKey: string,
  memory: EffectMemory | null,
  now: number,
): EffectFire[] {
  if (!data) return [];
  const matches = ruleMatcher(triggerType, data);
  const fires: EffectFire[] = [];
  for (const effect of effects) {
    if (!effect.enabled) continue;
    const action = asAction(effect);
    if (!matches(action) || !hasPlayable(effect) || (memory && isSpent(effect, data, viewerKey, memory, now))) continue;
    fires.push({ effect, times: effect.options.burst === 'once' ? 1 : planRuns(action, data).times });
  }
  return fires;
}

/** A streak arrives gift by gift. An effect that plays once for all of it does so as soon as its quiet time allows. */
function isSpent(effect: Effect, data: TriggerData, viewerKey: string, memory: EffectMemory, now: number): boolean {
  if (effect.options.burst !== 'once') return isQuiet(effect, viewerKey, memory, now);
  memory.playedStreaks ??= new Set();
  const streak = `${effect.id}:${viewerKey}`;
  if (!data.streakGoesOn) memory.playedStreaks.delete(streak);
  if (memory.playedStreaks.has(streak) || isQuiet(effect, viewerKey, memory, now)) return true;
  memory.playedStreaks.add(streak);
  return false;
}

/** Whether the effect's quiet time is still on. If not, it begins now. */
function isQuiet({ id, options }: Effect, viewerKey: string, memory: EffectMemory, now: number): boolean {
  if (options.cooldownSec <= 0) return false;
  const key = options.cooldownScope === 'user' ? `${id}:${viewerKey}` : String(id);
  const last = memory.lastFire.get(key);
  if (last !== undefined && now - last < options.cooldownSec * 1000) return true;
  memory.lastFire.set(key, now);
  return false;
}

/** The same for an event as a platform's reader reports it. */
export function planEffectFires(
  effects: readonly Effect[],
  event: LiveEvent | null | undefined,
  counts: LiveCounts,
  memory: EffectMemory | null,
  now: number,
): EffectFire[] {
  if (!event) return [];
  const viewerKey = event.who?.id || event.who?.handle || '';
  return planEffectFiresFromData(
    effects,
    triggerTypeOf(event.kind),
    toTriggerData(event, counts),
    viewerKey,
    memory,
    now,
  );
}

/** The effects that wait for a coin total which this gift has reached. Each plays once, whatever the gift's size. */
export function cumulativeEffectFires(
  effects: readonly Effect[],
  memory: EffectMemory | null | undefined,
  totals:
    | Readonly<{ before: CoinTotals; after: CoinTotals; seq?: number | null; prevSeq?: number | null }>
    | null
    | undefined,
): EffectFire[] {
  if (!totals || !memory) return [];
  const waiting = new Map<number, Effect>();
  for (const effect of effects) {
    if (effect.enabled && cumulativeSig(asAction(effect)) !== null && hasPlayable(effect))
      waiting.set(effect.id, effect);
  }
  if (waiting.size === 0) return [];

  const rules = [...waiting.values()].map(asAction);
  memory.cumStep ??= new Map();
  memory.cumSig ??= new Map();
  const { cumStep, cumSig } = memory;
  const { before, after, seq, prevSeq } = totals;
  alignCumulativeLatches(
    rules,
    before.coins,
    before.bySource,
    (id) => cumSig.get(id),
    (id, mark) => cumSig.set(id, mark),
    (id, step) => cumStep.set(id, step),
    { seq: seq ?? null, prevSeq: prevSeq ?? null },
  );
  const reached = coinCumulativeFires(after.coins, rules, (id) => cumStep.get(id), { coinsBySource: after.bySource });
  return reached.flatMap(({ actionId, step }) => {
    cumStep.set(actionId, step);
    const effect = waiting.get(actionId);
    return effect ? [{ effect, times: 1 }] : [];
  });
}
