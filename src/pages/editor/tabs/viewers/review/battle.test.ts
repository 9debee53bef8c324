/*
 * Checks what is worked out from a battle record, and the note about returning viewers. Each case
 * fills in the fields that it is about, and the rest comes from an empty battle.
 */
import { expect, test } from 'vitest';
import type { BattleRecord } from '../../../../../rules/editor/viewer-records.ts';
import { battleLines, battleStats, battleTags, fanShares } from './battle.ts';
import { returnNote } from './return-note.ts';

/**
 * The defaults are a win at 0 to 0, which counts as close. Cases about other tags therefore set my
 * to 100, so that the two sides are far apart.
 */
const battle = (fields: Partial<BattleRecord>): BattleRecord => ({
  ...{ id: 1, day: '2026-12-05', endMs: 0, oppName: '', oppHandle: '', oppAvatar: '' },
  ...{ result: 'win', my: 0, opp: 0, gloves: 0, oppGloves: 0, fans: [], points: [] },
  ...fields,
});
const fans = (...scores: number[]) => scores.map((score) => ({ id: String(score), name: '', avatar: '', score }));
/**
 * Figures and tags are taken from the same fields, as the card does it.
 */
const tagsOf = (fields: Partial<BattleRecord>) => battleTags(battle(fields), battleStats(battle(fields)));

test("a battle's course gives its largest lead, its turns and its last minute", () => {
  // Our side leads by 5, 0, -3, 0 and 2, half a minute apart. The draws don't count, so the lead
  // turns twice. The last minute begins at 60 seconds with 377 points, and 500 - 377 is 123.
  const points = [5, 0, -3, 0, 2].map((lead, index) => [index * 30, 380 + lead, 380] as const);
  expect(battleStats(battle({ my: 500, points }))).toMatchObject({ lead: 5, turns: 2, lastMinute: 123 });
  expect(battleStats(battle({ my: 500, points: [[0, 0, 90]] }))).toMatchObject({ lead: 90, lastMinute: 0 });
  expect(battleLines(battle({ points: [[0, 0, 0]] }))).toBeNull();
  const lines = (seconds: number) =>
    battleLines(
      battle({
        points: [
          [0, 0, 0],
          [seconds, 50, 100],
        ],
      }),
    );
  // The highest score, 100, reaches 6, and 50 lies halfway down at 75. At 80 seconds no last
  // minute is marked; at 100 it begins at 40 seconds, which is 560 * 40 / 100 = 224.
  expect(lines(80)).toEqual({ ours: '0,144 560,75', theirs: '0,144 560,6', lastMinute: null });
  expect(lines(100)?.lastMinute).toBe(224);
});

test.each<[string, Partial<BattleRecord>, string[]]>([
  ['close', { my: 950, opp: 1000 }, ['最後まで競った']],
  ['close, but recorded in part', { my: 950, opp: 1000, result: 'cut' }, []],
  ['not close', { my: 100, opp: 1000, gloves: 2 }, ['グローブ 2回']],
  ['won by many', { my: 100, fans: fans(35, 35, 30) }, ['みんなで押した']],
  ['won by one', { my: 100, fans: fans(40, 35, 25) }, []],
  ['won by two', { my: 100, fans: fans(35, 35) }, []],
])('a battle that was %s', (_, fields, tags) => {
  // Close means within 15% of the higher score. Shared means three fans or more, the first with
  // less than 40% of the points: 35 of 100 is enough, exactly 40 is not.
  expect(tagsOf(fields)).toEqual(tags);
});

test('the first, the next four and all others share the points', () => {
  const shares = (list: BattleRecord['fans'], total: number) =>
    fanShares(list, total).map(({ label, percent }) => `${label} ${percent}%`);
  expect(shares(fans(50, 30, 10, 10), 100)).toEqual(['1位の人 50%', '2〜5位 50%']);
  expect(shares(fans(40, 10, 10, 10, 10, 10, 10), 100)).toEqual(['1位の人 40%', '2〜5位 40%', 'ほか 2人 20%']);
  expect(shares(fans(0), 0)).toEqual([]);
});

test('how many came back is compared with the month before', () => {
  // The cases are a rise, no change, a fall, no month before, and no share at all.
  const notes = [{ now: 25, before: 20 }, { now: 20, before: 20 }, { now: 9, before: 12 }, { now: 5, nowN: 8 }, {}];
  expect(notes.map((note) => returnNote(note))).toEqual([
    'その前の月は 20% ▲5',
    'その前の月は 20%',
    'その前の月は 12% ▼3',
    '1〜2か月前に初めて来た 8人のうち',
    '1か月以上の記録がたまると出ます',
  ]);
});
