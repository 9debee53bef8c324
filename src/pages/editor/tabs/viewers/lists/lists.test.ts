import { expect, test } from 'vitest';
import type { BattleRecord, GiftTotal, StreamDay } from '../../../../../rules/editor/viewer-records.ts';
import { moreBattles, moreGifts, prevOf, sortS } from './arrange.ts';
import { bubblePlace, chartPoints, nearestPoint } from './chart-points.ts';
import { battlesCsv, giftsCsv, streamsCsv } from './csv.ts';
import { battleTotals, streamTotals } from './totals.ts';

const stream = (day: string, fields: Partial<StreamDay> = {}): StreamDay => ({
  ...{ day, firstAt: 0, lastAt: 0, sessions: 1, minutes: 0, coins: 0 },
  ...{ battlePts: 0, battles: 0, viewers: 0, first: 0 },
  ...fields,
});
const gift = (name: string, nickname = ''): GiftTotal => ({
  ...{ name, count: 2, coins: 20, senders: 1 },
  top: { nickname, uniqueId: 'mika', count: 2 },
});
const battle = (result: string, oppHandle: string): BattleRecord => ({
  ...{ id: result, day: '2026-12-05', endMs: 0, oppName: 'Rival', oppHandle, oppAvatar: '' },
  ...{ result, my: -12, opp: 7, gloves: 1, oppGloves: 0, fans: [], points: [] },
});
const notes = (totals: { value: string; note?: string }[]) => totals.map(({ value, note }) => [value, note]);

test('the coins of an hour are those of days whose length is known', () => {
  const streams = [
    stream('2026-12-02', { coins: 600, minutes: 30, viewers: 9 }),
    stream('2026-11-01', { coins: 9000 }),
  ];
  const [days, coins, viewers] = streamTotals({ streams, gifts: [], battles: [], prev: { days: 1, coins: 1600 } });
  expect(days).toMatchObject({ value: '2日', note: '合計 30分' });
  expect(coins).toMatchObject({ value: '4,800', note: '1時間あたり 1,200', change: { text: '↑3倍' } });
  expect(viewers).toMatchObject({ value: '5人', note: 'いちばん多い日 12/2・9人' });
});

test('draws and battles recorded in part are no losses', () => {
  const battles = [battle('win', 'a'), battle('cut', 'a'), battle('lose', 'b'), battle('', 'c')];
  const totals = notes(battleTotals({ streams: [], gifts: [], battles }));
  expect([totals[0], totals[3]]).toEqual([
    ['1勝 1敗 2分', '勝った割合 50%'],
    ['Rival', '2回（1勝）'],
  ]);
  expect(notes(battleTotals({ streams: [], gifts: [], battles: [] }))[0]).toEqual([
    '—',
    'バトルの記録はまだありません',
  ]);
  expect(notes(battleTotals({ streams: [], gifts: [], battles: [battle('', 'a')] }))[0]).toEqual([
    '0勝 0敗 1分',
    undefined,
  ]);
});

test('a search finds names in any case, and the stream before is the one before in time', () => {
  const gifts = [gift('Rose', 'Ken'), gift('Lion')];
  expect(moreGifts(gifts, ' ROSE ')).toHaveLength(1);
  expect(moreGifts(gifts, 'mik')).toHaveLength(2);
  const battles = [battle('win', 'Yuzu'), battle('lose', 'yuzu'), battle('win', 'b')];
  expect(moreBattles(battles, 'win', 'yuZU')).toEqual([battles[0]]);
  const streams = [stream('2026-12-03', { coins: 1 }), stream('2026-12-02', { coins: 9 }), stream('2026-12-01')];
  expect(sortS(streams, 'coins').map(({ coins }) => coins)).toEqual([9, 1, 0]);
  expect([streams[0], streams[2]].map((one) => one && prevOf(streams, one)?.day)).toEqual(['2026-12-02', undefined]);
});

test('a spreadsheet reads the file, and runs nothing in it', () => {
  const rows = giftsCsv([
    gift('=1+1', 'a,b'),
    gift('-12', '"x"'),
    gift('@me', '+a\n'),
    gift('＝1+1', 'b;=1;"=2\n=3'),
  ]).split('\r\n');
  expect(rows).toEqual([
    '\uFEFFギフト,個数,コイン,送った人,いちばん送った人,その人の個数',
    `'=1+1,2,20,1,"a,b",2`,
    '-12,2,20,1,"""x""",2',
    `'@me,2,20,1,"'+a\n",2`,
    `'＝1+1,2,20,1,"b;'=1;'""=2\n'=3",2`,
  ]);
  const firstAt = new Date(2026, 11, 5, 9, 5).getTime();
  const [, line] = streamsCsv([stream('2026-12-05', { firstAt, minutes: 65 })]).split('\r\n');
  expect(line).toBe('2026-12-05,9:05,,65,0,0,0,0,,');
  expect(battlesCsv([battle('cut', 'a')]).split('\r\n')[1]).toBe('2026-12-05,,Rival,a,途中まで,-12,7,1,0,,');
});

test('the chart runs from the oldest to the newest of the last 60 streams', () => {
  const streams = Array.from({ length: 61 }, (_, index) => stream(`day ${61 - index}`, { coins: 61 - index }));
  const points = chartPoints(streams, 'coins');
  expect(points).toHaveLength(60);
  expect(points[0]).toMatchObject({ stream: { day: 'day 2' }, before: undefined });
  expect(points[1]?.before?.day).toBe('day 2');
  expect(points.at(-1)).toMatchObject({ x: 100, y: expect.closeTo(100 - 100 / 1.1) });
  expect(chartPoints([stream('a')], 'viewers')).toMatchObject([{ x: 50, y: 100, value: 0 }]);
  const three = chartPoints(streams.slice(0, 3), 'coins');
  expect([10, 25, 26, 99].map((x) => nearestPoint(three, x))).toEqual([0, 0, 1, 2]);
  expect([bubblePlace(100, 150, 600), bubblePlace(580, 150, 600), bubblePlace(100, 150, 200)]).toEqual([112, 418, -34]);
});
