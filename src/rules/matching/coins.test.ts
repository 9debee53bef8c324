import { expect, test } from 'vitest';
import type { TriggerSettings } from '../records.ts';
import {
  activeMultiplier,
  alignCumulativeLatches,
  coinCumulativeFires,
  cumulativeSig,
  normMultTargets,
  planMultiplier,
} from './coins.ts';

const rule = (settings: TriggerSettings, id = 1) => ({
  id,
  triggerType: 'gift',
  triggerData: { giftMode: 'coin', coinMode: 'cumulative', ...settings },
});

test.each<[TriggerSettings, number, number, number | null]>([
  [{ threshold: 1000 }, 999, 0, null],
  [{ threshold: '1000' }, 1000, 0, 1],
  [{ threshold: 1000 }, 4200, 1, 4],
  [{ threshold: 1000 }, 4200, 4, null],
  [{ threshold: 1000, repeat: 'once' }, 5000, 0, 1],
  [{ threshold: 1000, repeat: 'once' }, 9000, 1, null],
  [{ threshold: 0 }, 5000, 0, null],
  [{ threshold: -5 }, 5000, 0, null],
  [{ threshold: 'x' }, 5000, 0, null],
  [{ threshold: 250, coinSource: 'bits' }, 10_000, 0, 1],
  [{ threshold: 250, coinSource: 'kick' }, 10_000, 0, null],
  [{ threshold: 250, coinSource: 'constructor' }, 10_000, 0, null],
  [{ threshold: 1000, giftMode: undefined }, 5000, 0, null],
  [{ threshold: 1000, coinMode: undefined }, 5000, 0, null],
])('%j at %i coins, last fired at step %i: step %j', (settings, total, lastStep, step) => {
  const coinsBySource = { tiktok: 0, bits: 300, superchat: 0 };
  const fires = coinCumulativeFires(total, [rule(settings)], () => lastStep, { coinsBySource });
  expect(fires.map((fire) => fire.step)).toEqual(step === null ? [] : [step]);
});

/** A stream in which each gift brings the total to a number and meets the rules that are on at that moment. */
function stream() {
  const marks = new Map<number, string>();
  const steps = new Map<number, number>();
  let total = 0;
  let seq = 0;
  return (newTotal: number, settings: TriggerSettings | null) => {
    const rules = settings ? [rule(settings)] : [];
    const before = total;
    total = newTotal;
    seq++;
    for (const _checkedTwice of [1, 2]) {
      alignCumulativeLatches(
        rules,
        before,
        undefined,
        (id) => marks.get(id),
        (id, mark) => marks.set(id, mark),
        (id, step) => steps.set(id, step),
        { seq, prevSeq: seq > 1 ? seq - 1 : null },
      );
    }
    const fires = coinCumulativeFires(total, rules, (id) => steps.get(id));
    for (const fire of fires) steps.set(fire.actionId, fire.step);
    return fires.map((fire) => fire.step);
  };
}

test('what was passed before a rule was there, changed or switched on again never fires', () => {
  const gift = stream();
  expect(gift(2500, null)).toEqual([]);
  expect(gift(2900, { threshold: 1000 })).toEqual([]);
  expect(gift(3100, { threshold: 1000 })).toEqual([3]);
  // Changed: 6 × 500 was reached long ago.
  expect(gift(3400, { threshold: 500 })).toEqual([]);
  expect(gift(4600, { threshold: 500 })).toEqual([9]);
  // Off during one gift.
  expect(gift(6000, null)).toEqual([]);
  expect(gift(6400, { threshold: 500 })).toEqual([]);
  expect(gift(6500, { threshold: 500 })).toEqual([13]);
});

test('the settings that a step belongs to', () => {
  expect(cumulativeSig(rule({ threshold: '1000' }))).toBe('1000||step');
  expect(cumulativeSig(rule({ threshold: 500, coinSource: 'bits', repeat: 'once' }))).toBe('500|bits|once');
  expect(cumulativeSig(rule({ coinMode: 'unit_range' }))).toBeNull();
});

test('multipliers: the same again runs longer, another takes over', () => {
  const now = 1_000_000;
  const actions = { action: true, coin: false, ranking: false };
  const running = (secondsLeft: number) => ({
    factor: 2,
    targets: actions,
    untilTs: now + secondsLeft * 1000,
    extended: false,
  });
  const start = (current: number | null, factor: unknown, seconds: unknown, targets?: unknown) => {
    const next = planMultiplier(current === null ? null : running(current), { factor, seconds, targets }, now);
    return next && [next.factor, (next.untilTs - now) / 1000, next.extended];
  };
  for (const none of [1, 0, 'x', null, -3]) expect(start(20, none, 30)).toBeNull();
  expect(start(null, 12, 900)).toEqual([10, 600, false]);
  expect(start(null, '2.5', 0)).toEqual([3, 1, false]);
  expect(start(20, 2, 30)).toEqual([2, 50, true]);
  expect(start(3590, 2, 600)).toEqual([2, 3600, true]);
  expect(start(0, 2, 30)).toEqual([2, 30, false]);
  expect(start(20, 3, 30)).toEqual([3, 30, false]);
  expect(start(20, 2, 30, { coin: 1 })).toEqual([2, 30, false]);

  expect(normMultTargets({ coin: 1 })).toEqual({ action: false, coin: true, ranking: false });
  expect(normMultTargets('coin')).toEqual(actions);
  expect(activeMultiplier(running(0), now)).toBeNull();
  expect(activeMultiplier(running(0), now - 1)).toEqual(running(0));
});
