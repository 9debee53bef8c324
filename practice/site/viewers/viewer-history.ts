import { shiftDay, ymd } from '../../../src/rules/days.ts';
import type { BattleRecord, ViewerSite } from '../../../src/rules/editor/viewer-records.ts';
import { createDice } from '../../dice.ts';
import { TIKTOK_GIFTS } from '../../gifts.ts';
import { VIEWERS } from '../../tiktok-evening.ts';
import { isForGuest } from '../data/asking.ts';

/** The last half year of a practice streamer, made up: who came to which broadcast, and what they gave. */

export interface Viewer {
  id: string;
  handle: string;
  nickname: string;
  emoji: string;
  site: ViewerSite;
}

export interface Evening {
  day: string;
  start: number;
  end: number;
  sessions: number;
  /** 0 before lengths were recorded. */
  minutes: number;
  visits: Visit[];
  battles: BattleRecord[];
}

export interface Visit {
  viewer: Viewer;
  day: string;
  coins: number;
  gifts: Record<string, number>;
  comments: number;
  likes: number;
  shares: number;
}

const HISTORY_DAYS = 180;
const DAYS_WITH_LENGTH = 55;
const DAYS_WITH_BATTLES = 48;
const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

const NICKNAMES = ['', 'ねむい', 'はらぺこ', '深夜の', 'となりの', '旅する'];
const SITES: ViewerSite[] = ['tiktok', 'tiktok', 'youtube', 'tiktok', 'twitch', 'tiktok', 'kick'];

const viewers = Array.from({ length: 130 }, (_, index): Viewer => {
  const [emoji = '', ...name] = VIEWERS[index % VIEWERS.length] ?? '';
  const site = index === 77 ? 'unknown' : (SITES[index % SITES.length] ?? 'unknown');
  const handle = `viewer${index + 1}`;
  return {
    // Sites have ids of all kinds.
    id: index % 5 ? `${site}:@${handle}` : `${site}/ゲスト/${index}`,
    handle,
    nickname: (NICKNAMES[Math.floor(index / VIEWERS.length)] ?? '') + name.join(''),
    emoji,
    site,
  };
});

/** A spreadsheet would take the first name for a formula. */
const GIFTS = [{ name: '=うちわ', coins: 10, picture: '🪭' }, ...TIKTOK_GIFTS].sort((a, b) => a.coins - b.coins);

export const GIFT_BY_NAME = new Map(GIFTS.map((gift) => [gift.name, gift]));

let known = { today: '', evenings: [] as Evening[] };

/** All until now, oldest first. */
export function earlierStreams(): Evening[] {
  if (isForGuest()) return [];
  const now = new Date();
  const today = ymd(now);
  if (known.today !== today) known = { today, evenings: eveningsUntil(now, today) };
  return known.evenings;
}

/** Each day has dice of its own, so that the past stays as it was when a new day begins. */
function eveningsUntil(now: Date, today: string): Evening[] {
  const days = Array.from({ length: HISTORY_DAYS }, (_, ago) => shiftDay(today, ago - HISTORY_DAYS + 1));
  const streamed = days.filter((day) => day === today || createDice(day)() < 0.6);
  return streamed.map((day, index) => {
    const dice = createDice(`${day} evening`);
    const ago = HISTORY_DAYS - 1 - days.indexOf(day);
    const length = 60 + Math.floor(dice() * 200);
    const midnight = new Date(`${day}T00:00`).getTime();
    const evening = midnight + (19 * 60 + Math.floor(dice() * 120)) * MINUTE_MS;
    // Today's has just ended, whatever the hour.
    const start = day === today ? Math.max(midnight, now.getTime() - length * MINUTE_MS) : evening;
    const visits = viewers.flatMap((viewer, number) => {
      const firstDay = firstDayOf(number, days);
      const isFirst = day >= firstDay && (streamed[index - 1] ?? '') < firstDay;
      const comes = day > firstDay && createDice(`${viewer.id} ${day}`)() < chanceOf(number, ago);
      return isFirst || comes ? visit(viewer, number, day) : [];
    });
    return {
      day,
      start,
      end: start + length * MINUTE_MS,
      sessions: dice() < 0.15 ? 2 : 1,
      minutes: ago < DAYS_WITH_LENGTH ? Math.ceil(length * 0.9) : 0,
      visits,
      battles: ago < DAYS_WITH_BATTLES ? battlesOf(day, start, visits) : [],
    };
  });
}

/** Half of them were there from the start, and the others came to know of the streamer one by one. */
function firstDayOf(number: number, days: readonly string[]): string {
  const isOld = number % 2 === 0;
  const firstDay = isOld ? days[0] : days.find((day) => (Date.parse(day) / DAY_MS) % HISTORY_DAYS === number);
  return firstDay ?? '';
}

/** A few come nearly always, and some of those have come less of late. */
function chanceOf(number: number, daysAgo: number): number {
  const loyalty = createDice(`loyalty ${number}`)() ** 3 * 0.95 + 0.02;
  return number % 4 === 0 && daysAgo < 28 ? loyalty / 4 : loyalty;
}

function visit(viewer: Viewer, number: number, day: string): Visit {
  const dice = createDice(`${viewer.id} at ${day}`);
  const gifts: Record<string, number> = {};
  const kinds = number % 3 ? Math.floor(dice() * 3) : 0;
  for (let left = kinds; left > 0; left--) {
    const gift = GIFTS[Math.floor(dice() ** 3 * GIFTS.length)];
    if (gift) gifts[gift.name] = 1 + Math.floor((dice() ** 4 * 300) / gift.coins);
  }
  const coins = Object.entries(gifts).reduce(
    (sum, [name, count]) => sum + count * (GIFT_BY_NAME.get(name)?.coins ?? 0),
    0,
  );
  const comments = 1 + Math.floor(dice() ** 2 * 60);
  const likes = Math.floor(dice() ** 3 * 3000);
  return { viewer, day, coins, gifts, comments, likes, shares: Math.floor(dice() ** 4 * 5) };
}

const RIVALS = [
  ['ゆずはちみつ', 'yuzu_hachimitsu'],
  ['まひる', 'mahiru'],
  ['', 'nanashi_no_rival'],
  ['ゲーム部のたくみ', 'takumi.game'],
] as const;

function battlesOf(day: string, start: number, visits: Visit[]): BattleRecord[] {
  const dice = createDice(`${day} battles`);
  return Array.from({ length: 1 + Math.floor(dice() * 2) }, (_, number) => {
    const kind = dice();
    const seconds = dice() < 0.2 ? 80 : 300;
    const points: [number, number, number][] = [[0, 0, 0]];
    for (let second = 5; second <= seconds; second += 5) {
      const [, my = 0, opp = 0] = points.at(-1) ?? [];
      points.push([second, my + Math.floor(dice() ** 4 * 400), opp + Math.floor(dice() ** 4 * 400)]);
    }
    const [, my = 0, opp = 0] = points.at(-1) ?? [];
    const isDraw = kind < 0.1;
    const isCut = kind > 0.9;
    const [oppName, oppHandle] = RIVALS[Math.floor(dice() * RIVALS.length)] ?? RIVALS[0];
    const fans = visits.slice(0, Math.floor(dice() * 14)).map(({ viewer: { id, nickname, emoji } }, rank) => ({
      id,
      name: nickname,
      avatar: emoji,
      score: Math.floor((my * 0.35) / (rank + 1)),
    }));
    return {
      id: `${day}-${number}`,
      day,
      endMs: start + (20 + number * 15) * MINUTE_MS,
      oppName,
      oppHandle,
      oppAvatar: number ? '' : '🎮',
      result: isCut ? 'cut' : isDraw ? 'draw' : my > opp ? 'win' : 'lose',
      my,
      opp: isDraw ? my : opp,
      gloves: Math.floor(dice() * 3),
      oppGloves: Math.floor(dice() * 2),
      fans,
      points: isCut ? [] : points,
    };
  });
}
