import type { BattleRecord, GiftTotal, ViewerMore } from '../../../../../rules/editor/viewer-records.ts';
import { BATTLES_SINCE, type Change, changeOf, dur, LENGTHS_SINCE, md, NONE, num } from '../formats.ts';

/** The figures above each list. */
export interface Total {
  label: string;
  value: string;
  isName?: boolean;
  note?: string;
  change?: Change | null;
}

type Lists = Pick<ViewerMore, 'streams' | 'gifts' | 'battles' | 'prev'>;

export function streamTotals({ streams, prev }: Lists): Total[] {
  const sum = (name: 'minutes' | 'coins' | 'viewers' | 'battlePts' | 'battles') => sumOf(streams, (day) => day[name]);
  const days = streams.length;
  const [minutes, coins, viewers, points] = [sum('minutes'), sum('coins'), sum('viewers'), sum('battlePts')];
  // Older days have coins, but no length.
  const timedCoins = sumOf(streams, (day) => (day.minutes > 0 ? day.coins : 0));
  const best = streams.reduce(
    (most, day) => (day.viewers > most.viewers ? day : most),
    streams[0] ?? { day: '', viewers: 0 },
  );
  const before = (name: 'coins' | 'viewers') => (prev?.days ? (prev[name] ?? 0) / prev.days : 0);
  const each = (total: number) => (days ? total / days : 0);
  return [
    {
      label: '配信した日',
      value: `${num(days)}日`,
      note: minutes ? `合計 ${dur(minutes)}` : `長さは ${LENGTHS_SINCE} から記録`,
      change: changeOf(days, prev?.days),
    },
    {
      label: '1回あたりのコイン',
      value: days ? num(Math.round(each(coins))) : NONE,
      note: minutes ? `1時間あたり ${num(Math.round((timedCoins * 60) / minutes))}` : `合計 ${num(coins)}`,
      change: changeOf(each(coins), before('coins')),
    },
    {
      label: '1回に来た人（平均）',
      value: days ? `${num(Math.round(each(viewers)))}人` : NONE,
      ...(days && { note: `いちばん多い日 ${md(best.day)}・${num(best.viewers)}人` }),
      change: changeOf(each(viewers), before('viewers')),
    },
    {
      label: 'バトルで入った点',
      value: num(points),
      note: `${num(sum('battles'))}回のバトル`,
      change: changeOf(points, prev?.battlePts),
    },
  ];
}

export function giftTotals({ gifts, prev }: Lists): Total[] {
  const coins = sumOf(gifts, (gift) => gift.coins);
  const [best] = gifts;
  return [
    {
      label: 'ギフトのコイン',
      value: num(coins),
      note: `${num(gifts.length)}種類`,
      change: changeOf(coins, prev?.giftCoins),
    },
    { label: 'ギフトの数', value: `${num(sumOf(gifts, ({ count }) => count))}個` },
    bestGift(best),
  ];
}

function bestGift(gift: GiftTotal | undefined): Total {
  const label = 'いちばんコインが多いギフト';
  return gift ? { label, value: gift.name, isName: true, note: `${num(gift.coins)}コイン` } : { label, value: NONE };
}

export function battleTotals({ battles, prev }: Lists): Total[] {
  const wins = battles.filter(({ result }) => result === 'win').length;
  const losses = battles.filter(({ result }) => result === 'lose').length;
  const draws = battles.length - wins - losses;
  const points = sumOf(battles, ({ my }) => my);
  const fan = topFan(battles);
  const rival = frequentRival(battles);
  return [
    {
      label: '勝ち・負け',
      value: battles.length ? `${wins}勝 ${losses}敗${draws ? ` ${draws}分` : ''}` : NONE,
      ...winRate(wins, losses, battles.length),
    },
    {
      label: 'バトルで入った点',
      value: num(points),
      ...(battles.length && { note: `1回あたり ${num(Math.round(points / battles.length))}` }),
      change: changeOf(points, prev?.battlePts),
    },
    fan
      ? { label: 'いちばん応援してくれた人', value: fan.name, isName: true, note: `${num(fan.score)}点` }
      : { label: 'いちばん応援してくれた人', value: NONE },
    rival && rival.count > 1
      ? { label: 'よく当たる相手', value: rival.name, isName: true, note: `${rival.count}回（${rival.wins}勝）` }
      : { label: 'よく当たる相手', value: NONE, note: '2回以上当たった相手はいません' },
    { label: 'グローブ', value: `${num(sumOf(battles, ({ gloves }) => gloves))}回`, note: '自分の側で出た回数' },
  ];
}

/** Draws are left out of it. */
function winRate(wins: number, losses: number, battles: number): Pick<Total, 'note'> {
  if (!battles) return { note: 'バトルの記録はまだありません' };
  return wins + losses ? { note: `勝った割合 ${Math.round((100 * wins) / (wins + losses))}%` } : {};
}

/** Of equals, the one who was met first. */
function topFan(battles: readonly BattleRecord[]): { name: string; score: number } | undefined {
  const scores = new Map<string, number>();
  for (const { id, name, score } of battles.flatMap(({ fans }) => fans)) {
    const key = name || id;
    if (key) scores.set(key, (scores.get(key) ?? 0) + (Number(score) || 0));
  }
  return Array.from(scores, ([name, score]) => ({ name, score })).sort((a, b) => b.score - a.score)[0];
}

function frequentRival(battles: readonly BattleRecord[]): { name: string; count: number; wins: number } | undefined {
  const rivals = new Map<string, { name: string; count: number; wins: number }>();
  for (const { oppName, oppHandle, result } of battles) {
    const rival = rivals.get(oppHandle || oppName) ?? { name: oppName || oppHandle, count: 0, wins: 0 };
    rivals.set(oppHandle || oppName, { ...rival, count: rival.count + 1, wins: rival.wins + Number(result === 'win') });
  }
  return [...rivals.values()].sort((a, b) => b.count - a.count)[0];
}

function sumOf<Item>(items: readonly Item[], value: (item: Item) => number): number {
  return items.reduce((sum, item) => sum + value(item), 0);
}

/** What stands below each list. */
export const NOTES = {
  streams: [
    '・1日に2回配信した日は1行にまとめています。',
    `・長さは、ギフトやコメントなどが届いていた分の合計です（静かな時間は入りません）。${LENGTHS_SINCE} から記録しています。`,
    '・「うちバトル」はバトルで入った点です（TikTok の倍率が乗るので、コインとは少し違います）。',
    '・「前の期間より」は同じ長さだけ前と比べています（全期間では出ません。記録を始める前の分とは比べません）。',
  ],
  gifts: [
    '・ギフトの種類ごとの記録は、記録を始めた日からの分です（それより前は出ません）。',
    '・送られた時刻は記録していません。',
  ],
  battles: [
    `・バトルは ${BATTLES_SINCE} から記録しています。行を押すと、その1戦の点の動きと応援してくれた人が出ます。`,
    '・アイテムを誰がもらったかは記録に無いので、グローブの回数だけ出しています。',
  ],
} as const;
