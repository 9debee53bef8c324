import type { BattleRecord } from '../../../../../rules/editor/viewer-records.ts';

/** What a battle's points and supporters tell. */

export interface BattleFigures {
  /** The largest distance between both sides. */
  lead: number;
  /** How often the other side took the lead. */
  turns: number;
  /** Our points of the last minute. */
  lastMinute: number;
  fanTotal: number;
}

const MINUTE = 60;

export function battleStats({ points, my, fans }: BattleRecord): BattleFigures {
  let [lead, turns, leader] = [0, 0, 0];
  for (const [, ours, theirs] of points) {
    lead = Math.max(lead, Math.abs(ours - theirs));
    const ahead = Math.sign(ours - theirs);
    // A draw on the way changes nothing.
    if (ahead !== 0 && leader !== 0 && ahead !== leader) turns++;
    leader = ahead || leader;
  }
  const [end = 0] = points.at(-1) ?? [];
  const [, before = 0] = points.filter(([seconds]) => seconds <= end - MINUTE).at(-1) ?? [];
  return {
    lead,
    turns,
    lastMinute: points.length < 2 ? 0 : Math.max(0, my - before),
    fanTotal: fans.reduce((sum, { score }) => sum + (Number(score) || 0), 0),
  };
}

export function battleTags(battle: BattleRecord, { turns, fanTotal }: BattleFigures): string[] {
  const { my, opp, result, fans, gloves } = battle;
  const isClose = result !== 'cut' && Math.abs(my - opp) <= 0.15 * Math.max(my, opp, 1);
  const isShared = fans.length >= 3 && fanTotal > 0 && (fans[0]?.score ?? 0) < 0.4 * fanTotal;
  return [
    isClose && '最後まで競った',
    isShared && 'みんなで押した',
    turns > 0 && `逆転 ${turns}回`,
    gloves > 0 && `グローブ ${gloves}回`,
  ].filter((tag) => tag !== false);
}

export interface Share {
  label: string;
  score: number;
  /** Rounded, so that all of them may be 101. */
  percent: number;
}

/** Whose points they were: the first supporter's, the next four's, everybody else's. */
export function fanShares(fans: BattleRecord['fans'], total: number): Share[] {
  const groups: [string, BattleRecord['fans']][] = [
    ['1位の人', fans.slice(0, 1)],
    ['2〜5位', fans.slice(1, 5)],
    [`ほか ${fans.length - 5}人`, fans.slice(5)],
  ];
  return groups
    .filter(([, group]) => total > 0 && group.length > 0)
    .map(([label, group]) => {
      const score = group.reduce((sum, fan) => sum + (Number(fan.score) || 0), 0);
      return { label, score, percent: Math.round((100 * score) / total) };
    });
}

export const CHART = { width: 560, height: 150 };

interface BattleLines {
  /** Points of an SVG line. */
  ours: string;
  theirs: string;
  /** Where the last minute begins. Null for a battle of hardly more than that. */
  lastMinute: number | null;
}

/** Null when the battle's course wasn't recorded. */
export function battleLines({ points }: BattleRecord): BattleLines | null {
  if (points.length < 2) return null;
  const end = Math.max(1, points.at(-1)?.[0] ?? 0);
  const most = Math.max(1, ...points.flatMap(([, ours, theirs]) => [ours, theirs]));
  const x = (seconds: number) => Math.round((CHART.width * seconds) / end);
  const line = (side: 1 | 2) =>
    points.map((point) => `${x(point[0])},${Math.round(144 - (138 * point[side]) / most)}`).join(' ');
  return { ours: line(1), theirs: line(2), lastMinute: end > 90 ? x(end - MINUTE) : null };
}
