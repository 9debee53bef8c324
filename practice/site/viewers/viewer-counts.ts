import { shiftDay, ymd } from '../../../src/rules/days.ts';
import type {
  BattleRecord,
  GiftCount,
  GiftTotal,
  Person,
  StreamDay,
  ViewerMore,
  ViewerReview,
} from '../../../src/rules/editor/viewer-records.ts';
import { picturePath } from '../../gifts.ts';
import { type Evening, GIFT_BY_NAME, type Visit } from './viewer-history.ts';

/** What the member site makes of the evenings. `host` is its own, for the addresses of pictures. */

/** How the audience is doing. */
export function reviewOf(evenings: readonly Evening[], host = ''): ViewerReview {
  const today = ymd(new Date());
  const people = byViewer(evenings.flatMap(({ visits }) => visits));
  const visitsBefore = new Map<string, number>();
  const streams = evenings.map(({ day, visits }) => {
    const counts = { day, first: 0, again: 0, regular: 0 };
    for (const { viewer } of visits) {
      const before = visitsBefore.get(viewer.id) ?? 0;
      counts[before === 0 ? 'first' : before < 4 ? 'again' : 'regular']++;
      visitsBefore.set(viewer.id, before + 1);
    }
    return counts;
  });
  /** Of those who first came in that month, how many per cent came again. */
  const returned = (monthsAgo: number) => {
    const [from, to] = [shiftDay(today, -30 * (monthsAgo + 1)), shiftDay(today, -30 * monthsAgo)];
    const fresh = people.filter(([{ day }]) => isWithin(day, from, to));
    return {
      n: fresh.length,
      rate: Math.round((100 * fresh.filter((own) => own.length > 1).length) / (fresh.length || 1)),
    };
  };
  const recently = people.flatMap((own) => {
    const recent = own.filter(({ day }) => day > shiftDay(today, -28));
    const before = own.filter(({ day }) => isWithin(day, shiftDay(today, -55), shiftDay(today, -28)));
    return { own, recent, before };
  });
  const nonGift = recently.filter(({ recent }) => recent.length && recent.every(({ coins }) => coins === 0));
  const slow = recently.filter(({ before, recent }) => before.length >= 4 && recent.length <= before.length / 2);
  const longs = people.toSorted(([a], [b]) => a.day.localeCompare(b.day)).filter((own) => own.length > 20);
  const [now, before] = [returned(1), returned(2)];
  return {
    streams: streams.slice(-12),
    returnRate: { now: now.rate, before: before.rate, nowN: now.n },
    nonGiftN: nonGift.length,
    slowN: slow.length,
    battles: battlesIn(evenings, host).slice(0, 8),
    nonGift: nonGift
      .map(({ recent }) => ({
        ...personOf(recent[0] as Visit, host),
        ...totalsOf(recent),
        shares: sumOf(recent, ({ shares }) => shares),
      }))
      .sort((a, b) => b.comments - a.comments)
      .slice(0, 5),
    slow: slow.slice(0, 5).map(({ own, before, recent }) => ({
      ...personOf(own[0], host),
      before: before.length,
      recent: recent.length,
      lastDay: own.at(-1)?.day ?? '',
    })),
    longs: longs.slice(0, 5).map((own) => ({
      ...personOf(own[0], host),
      since: own[0].day,
      total: own.length,
      span: Math.round((Date.parse(today) - Date.parse(own[0].day)) / 86_400_000),
    })),
  };
}

/** The streams, gifts and battles of a period. */
export function moreOf(evenings: readonly Evening[], query: Readonly<Record<string, unknown>>, host = ''): ViewerMore {
  const { from, to } = periodOf(query);
  const within = (first: string, last: string) => evenings.filter(({ day }) => isWithin(day, first, last));
  const streams = within(from, to).map((evening) => streamOf(evening, evenings, host));
  const days = from ? (Date.parse(to) - Date.parse(from)) / 86_400_000 + 1 : 0;
  const former = from
    ? within(shiftDay(from, -days), shiftDay(from, -1)).map((one) => streamOf(one, evenings, host))
    : [];
  const coins = sumOf(former, (stream) => stream.coins);
  return {
    streams: streams.reverse(),
    gifts: giftTotals(
      within(from, to).flatMap(({ visits }) => visits),
      host,
    ),
    battles: battlesIn(within(from, to), host),
    ...(from && {
      prev: {
        days: former.length,
        coins,
        viewers: sumOf(former, ({ viewers }) => viewers),
        battlePts: sumOf(former, ({ battlePts }) => battlePts),
        giftCoins: coins,
      },
    }),
    today: ymd(new Date()),
  };
}

function streamOf(evening: Evening, evenings: readonly Evening[], host: string): StreamDay {
  const { day, start, end, sessions, minutes, visits, battles } = evening;
  const known = new Set(evenings.flatMap((one) => (one.day < day ? one.visits.map(({ viewer }) => viewer.id) : [])));
  const supporters = visits
    .filter(({ coins }) => coins > 0)
    .map((visit) => ({ ...personOf(visit, host), coins: visit.coins }))
    .sort((a, b) => b.coins - a.coins)
    .slice(0, 10);
  return {
    day,
    firstAt: start,
    lastAt: end,
    sessions,
    minutes,
    coins: sumOf(visits, ({ coins }) => coins),
    battlePts: sumOf(battles, ({ my }) => my),
    battles: battles.length,
    viewers: visits.length,
    first: visits.filter(({ viewer }) => !known.has(viewer.id)).length,
    top: supporters[0] ?? null,
    supporters,
    gifts: giftsOf(visits, host).slice(0, 5),
  };
}

function giftTotals(visits: readonly Visit[], host: string): GiftTotal[] {
  return giftsOf(visits, host)
    .map(({ name, count, imageUrl }) => {
      const senders = byViewer(visits.filter(({ gifts }) => gifts[name]))
        .map((own) => ({ ...personOf(own[0], host), count: sumOf(own, ({ gifts }) => gifts[name] ?? 0) }))
        .sort((a, b) => b.count - a.count);
      const coins = count * (GIFT_BY_NAME.get(name)?.coins ?? 0);
      return { name, imageUrl: imageUrl ?? null, count, coins, senders: senders.length, top: senders[0] ?? null };
    })
    .sort((a, b) => b.coins - a.coins);
}

/** Newest first. */
function battlesIn(evenings: readonly Evening[], host: string): BattleRecord[] {
  const picture = (emoji: string) => emoji && pictureAt(emoji, host);
  return evenings
    .flatMap(({ battles }) => battles)
    .map((battle) => ({
      ...battle,
      oppAvatar: picture(battle.oppAvatar),
      fans: battle.fans.map((fan) => ({ ...fan, avatar: picture(fan.avatar) })),
    }))
    .reverse();
}

interface Period {
  from: string;
  to: string;
}

export function periodOf({ period, from, to }: Readonly<Record<string, unknown>>): Period {
  const today = ymd(new Date());
  if (period === 'today') return { from: today, to: today };
  if (period === '7d') return { from: shiftDay(today, -6), to: today };
  if (period === 'month') return { from: `${today.slice(0, 7)}-01`, to: today };
  return period === 'custom' ? { from: String(from), to: String(to) } : { from: '', to: today };
}

export const isWithin = (day: string, from: string, to: string) => day >= from && day <= to;

const sumOf = <Item>(items: readonly Item[], value: (item: Item) => number) =>
  items.reduce((sum, item) => sum + value(item), 0);

/** Each viewer's visits, oldest first. */
export function byViewer(visits: readonly Visit[]): [Visit, ...Visit[]][] {
  return [...Map.groupBy(visits, ({ viewer }) => viewer.id).values()] as [Visit, ...Visit[]][];
}

export function totalsOf(
  parts: readonly (Pick<Visit, 'coins' | 'comments' | 'likes'> & { gifts: Visit['gifts'] | number })[],
) {
  const countOf = (gifts: Visit['gifts'] | number) =>
    typeof gifts === 'number' ? gifts : sumOf(Object.values(gifts), (count) => count);
  return {
    coins: sumOf(parts, ({ coins }) => coins),
    gifts: sumOf(parts, ({ gifts }) => countOf(gifts)),
    comments: sumOf(parts, ({ comments }) => comments),
    likes: sumOf(parts, ({ likes }) => likes),
  };
}

export function personOf({ viewer: { nickname, handle, emoji, site } }: Visit, host = ''): Person {
  // Old addresses of pictures lead nowhere.
  const avatarUrl = handle.endsWith('7') ? `http://${host}/gone.webp` : pictureAt(emoji, host);
  return { nickname, uniqueId: `@${handle}`, avatarUrl, platform: site };
}

function pictureAt(emoji: string, host = ''): string {
  return `http://${host}${picturePath(emoji)}`;
}

/** Most often sent first. */
export function giftsOf(visits: readonly Visit[], host = ''): GiftCount[] {
  const counts = new Map<string, number>();
  for (const { gifts } of visits) {
    for (const [name, count] of Object.entries(gifts)) counts.set(name, (counts.get(name) ?? 0) + count);
  }
  return Array.from(counts, ([name, count]) => ({
    name,
    count,
    imageUrl: pictureAt(GIFT_BY_NAME.get(name)?.picture ?? '', host),
  })).sort((a, b) => b.count - a.count);
}

export function streakOf(evenings: readonly Evening[], days: ReadonlySet<string>): number {
  const missed = evenings.findLastIndex(({ day }) => !days.has(day));
  return evenings.length - 1 - missed;
}
