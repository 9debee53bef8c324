/*
 * Checks the way from a live event to the number of runs: `toTriggerData` turns an event and the
 * stream's counters into rule data, and `planRuns` turns such data and a rule into repeats and
 * delays. The streak functions are tested on their own, with a small loop in the caller's place
 * that remembers what has been counted. No state passes from one test to another.
 */
import { expect, test } from 'vitest';
import { comboDelta, comboFinalCount, comboFinalLooksDuplicate, comboFinalRest } from './streaks.ts';
import { type LiveCounts, type LiveEvent, planRuns, type TriggerData, toTriggerData } from './trigger-data.ts';

// Rows hold event, counters and the fields expected beside the viewer's. A multiplier of 0 leaves
// the gift count at 1, and a subscription count of 0 is raised to 1, so the previous total is 4 -
// 1 = 3.
test.each<[LiveEvent, LiveCounts, TriggerData]>([
  [
    { kind: 'gift', count: 3, giftName: 'Rose', giftId: 0, giftDiamond: 100 },
    { actFactor: 2 },
    { giftName: 'Rose', giftId: 0, giftCount: 6, diamondCount: 100 },
  ],
  [{ kind: 'gift', giftId: '' }, { actFactor: 0 }, { giftName: '', giftId: null, giftCount: 1, diamondCount: 0 }],
  // A total that is missing must not look like one that has just grown past 0.
  [
    { kind: 'like', count: 5 },
    { totalLikes: 3 },
    { likeCount: 5, likeCurTotal: 3, likePrevTotal: 0, likeCurUser: 0, likePrevUser: 0 },
  ],
  [
    { kind: 'follow', count: 1 },
    { totalFollows: 8, followSeenStream: true, followNewStream: 4 },
    {
      followCount: 1,
      followCurTotal: 8,
      followPrevTotal: 7,
      followSeenStream: true,
      followSeenEver: false,
      followNewStream: 4,
      followNewEver: null,
    },
  ],
  [{ kind: 'subscribe', count: 0 }, { totalSubs: 4 }, { subCount: 1, subCurTotal: 4, subPrevTotal: 3 }],
  [{ kind: 'comment', text: 'hi' }, {}, { comment: 'hi' }],
  [{ kind: 'share' }, {}, {}],
])('%j', (event, counts, data) => {
  const who = { handle: 'plume' };
  const viewer = { viewerName: 'plume', viewerHandle: 'plume', platform: 'kick' };
  // The comparison covers the whole object, so a value read for the wrong kind fails too. A share,
  // which has no reader, yields the viewer fields alone.
  expect(toTriggerData({ ...event, who, platform: 'kick' }, counts)).toEqual({ ...viewer, ...data });
});

// Repeats multiply with gifts, 3 * 4 = 12, and rounding comes after the product: 1.5 * 1 gives 2.
// A subscribe rule on the total ignores the 5 subscriptions and runs its 2 repeats once.
test.each<[string, unknown, unknown, TriggerData, number]>([
  ['gift', undefined, 3, { giftCount: 4 }, 12],
  ['gift', undefined, 0, { giftCount: 4 }, 4],
  ['gift', undefined, '1.5', { giftCount: 1 }, 2],
  ['gift', undefined, 10, { giftCount: 1000 }, 10_000],
  ['subscribe', 'each', 2, { subCount: 5 }, 10],
  ['subscribe', undefined, 2, { subCount: 5 }, 10],
  ['subscribe', 'total', 2, { subCount: 5 }, 2],
  ['like', 'total', 2, { likeCount: 50 }, 2],
])('a %s rule of mode %s that repeats %s times runs on %j %i times', (triggerType, mode, repeats, data, times) => {
  const rule = { triggerType, triggerData: { mode }, repeatCount: repeats as number, delayMs: -5, intervalMs: 20 };
  expect(planRuns(rule, data)).toEqual({ times, delayMs: 0, intervalMs: 20 });
});

test('a streak counts each gift once, whatever events arrive', () => {
  const counts = (progress: unknown[], end: unknown) => {
    let counted: number | null = null;
    const added: (number | null)[] = [];
    for (const total of progress) {
      const delta = comboDelta(total, counted);
      added.push(delta);
      // The counted total moves only when something was added, so a late, smaller total can't pull
      // it back and make gifts count again.
      if (delta !== null) counted = Number(total);
    }
    return [...added, comboFinalRest(end, counted)];
  };
  expect(counts([1, 3, '7'], 10)).toEqual([1, 2, 4, 3]);
  // After 5, the totals 3, 5 and "x" give differences of -2, 0 and -5, so none adds anything.
  expect(counts([5, 3, 5, 'x'], 5)).toEqual([5, null, null, null, null]);
  // Without progress the counted part is still null, not 0, and the end brings the whole total.
  expect(counts([], 10)).toEqual([10]);
  expect(counts([], 0)).toEqual([1]);
  expect(comboFinalCount(-3)).toBe(1);
});

test('only an equal end shortly after looks like a double', () => {
  const end = { count: 100, at: 0 };
  // The window is open at its end: 29,999 ms is still inside, 30,000 ms is not.
  expect(comboFinalLooksDuplicate(end, 100, 29_999)).toBe(true);
  expect(comboFinalLooksDuplicate(end, 100, 30_000)).toBe(false);
  expect(comboFinalLooksDuplicate(end, 99, 1)).toBe(false);
  expect(comboFinalLooksDuplicate(null, 100, 1)).toBe(false);
});
