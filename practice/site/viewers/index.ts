/*
 * Answers what the streamer asks about viewers: a list to search and sort, one viewer in detail,
 * and the memos and days that the streamer adds by hand. Visits come from earlierStreams and are
 * counted by shared helpers, while memos and marked days live in the account's viewers entry and
 * are merged in at each request. A day with both a visit and a mark counts once. The paths review
 * and more must be mounted before the one with :id, which would take them for viewers.
 */
import { ymd } from '../../../src/rules/days.ts';
import type { ViewerDetail, ViewerList, ViewerMemo, ViewerRow } from '../../../src/rules/editor/viewer-records.ts';
import { asList } from '../../../src/rules/values.ts';
import type { Site } from '../../site.ts';
import { mountRecordings } from './recordings.ts';
import {
  byViewer,
  giftsOf,
  isWithin,
  moreOf,
  periodOf,
  personOf,
  reviewOf,
  streakOf,
  totalsOf,
} from './viewer-counts.ts';
import { earlierStreams } from './viewer-history.ts';

const MOST_TAGS = 8;

/** Who came to the streamer's broadcasts, what they gave, and what the streamer has noted about them. */
export function mountViewers({ app, data }: Site): void {
  mountRecordings(app);

  // Both parts may be missing until something is saved, so readers of either need a fallback.
  const notes = () =>
    data.account('viewers') as { memos?: Record<string, ViewerMemo>; days?: Record<string, string[]> };
  const markedDays = (id: string) => notes().days?.[id] ?? [];

  app.get('/api/web/viewers', ({ query, headers }, response) => {
    const { site = '', sort = 'coins', limit = 50, offset = 0 } = query;
    const q = String(query.q ?? '')
      .toLowerCase()
      .replace(/^@+/, '');
    const { from, to } = periodOf(query);
    const visits = earlierStreams().flatMap((evening) => (isWithin(evening.day, from, to) ? evening.visits : []));
    const people = byViewer(visits).map((own): ViewerRow => {
      const [{ viewer }] = own;
      const marked = markedDays(viewer.id).filter((day) => isWithin(day, from, to));
      // The set counts a day once, even when it was both visited and marked. Marks add days to a
      // viewer who has a visit in the period; a viewer with marks alone gets no row. Days are
      // written year first, so sorting them as text puts the latest at the end.
      const days = new Set([...own.map(({ day }) => day), ...marked]);
      return {
        viewerId: viewer.id,
        ...personOf(own[0], headers.host),
        ...totalsOf(own),
        days: days.size,
        lastDay: [...days].sort().at(-1) ?? '',
        topGift: giftsOf(own, headers.host)[0] ?? null,
      };
    });
    // Three widths of the same people: sites counts everyone in the period, so the numbers per
    // platform stay when one is chosen; summary counts the chosen platform; matched and rows also
    // follow the search.
    const ofSite = people.filter(({ platform }) => !site || platform === site);
    const found = ofSite.filter(({ nickname, uniqueId }) => `${nickname} ${uniqueId}`.toLowerCase().includes(q));
    // Any other sort, coins included, gives undefined and leaves the order to coins. Coins also
    // break ties: of two viewers with 3 days each, the one who gave more comes first.
    const key = ['comments', 'likes', 'days'].find((name) => name === sort) as 'days' | undefined;
    found.sort((a, b) => (key ? b[key] - a[key] : 0) || b.coins - a.coins);
    const sites = Object.groupBy(people, ({ platform = 'unknown' }) => platform);
    const list: ViewerList = {
      rows: found.slice(Number(offset), Number(offset) + Number(limit)),
      summary: { viewers: ofSite.length, ...totalsOf(ofSite) },
      sites: Object.fromEntries(Object.entries(sites).map(([name, rows]) => [name, { viewers: rows.length }])),
      matched: found.length,
      today: ymd(new Date()),
      giftsSince: earlierStreams()[0]?.day ?? '',
    };
    response.json(list);
  });

  app.get('/api/web/viewers/review', ({ headers }, response) => {
    response.json(reviewOf(earlierStreams(), headers.host));
  });

  app.get('/api/web/viewers/more', ({ query, headers }, response) => {
    response.json(moreOf(earlierStreams(), query, headers.host));
  });

  app.get('/api/web/viewers/memo/:id', ({ params: { id } }, response) => {
    response.json({ memo: notes().memos?.[id] ?? null });
  });
  app.post('/api/web/viewers/memo/:id', ({ params: { id }, body }, response) => {
    const tags = String(body.tags ?? '')
      .split('、')
      .map((tag) => tag.trim());
    // Tags come as one text split at 、 so that 常連、 、歌 gives 常連 and 歌. Empty ones go before the
    // cut, and so take none of the eight places.
    const memo = { ...body, tags: tags.filter(Boolean).slice(0, MOST_TAGS) };
    // Spreads the old notes and memos first, as the save would otherwise lose the marked days and
    // the memos of other viewers.
    data.saveAccount('viewers', { ...notes(), memos: { ...notes().memos, [id]: memo } });
    response.json({ memo });
  });

  app.post('/api/web/viewers/manual-days', ({ body: { viewerIds, day, on } }, response) => {
    // Compares text, which works because days are written year first. Today itself can be marked.
    if (day > ymd(new Date())) {
      response.status(400).json({ error: 'future_day' });
      return;
    }
    const days = { ...notes().days };
    // With no stream on that day, find gives undefined and the set is empty, so no viewer is held
    // back.
    const came = new Set(
      earlierStreams()
        .find((evening) => evening.day === day)
        ?.visits.map(({ viewer }) => viewer.id),
    );
    // Leaves out viewers who came that day and those already in the wanted state. Marking three,
    // of whom one came and one is marked already, gives changed 1 and skipped 2.
    const changed = asList(viewerIds)
      .map(String)
      .filter((id) => !came.has(id) && markedDays(id).includes(day) !== on);
    // Builds new lists rather than altering the saved ones; the account gets them all in one save
    // after the loop.
    for (const id of changed) days[id] = on ? [...markedDays(id), day] : markedDays(id).filter((one) => one !== day);
    data.saveAccount('viewers', { ...notes(), days });
    response.json({ changed: changed.length, skipped: viewerIds.length - changed.length });
  });

  app.get('/api/web/viewers/:id', ({ params: { id }, query, headers }, response) => {
    const today = ymd(new Date());
    // Anything but four digits, a hyphen and two digits falls back to the current month.
    const ym = /^\d{4}-\d\d$/.test(String(query.ym)) ? String(query.ym) : today.slice(0, 7);
    // Visits of all time, not just of the month asked for. A viewer without any gets the 404, even
    // with marked days.
    const own = earlierStreams().flatMap(({ visits }) => visits.filter(({ viewer }) => viewer.id === id));
    const [first] = own;
    if (!first) {
      response.status(404).json({ error: 'not found' });
      return;
    }
    // Turns the days of the chosen month into numbers for a calendar: 2025-12-07 becomes 7.
    const inMonth = (days: string[]) => days.filter((day) => day.startsWith(ym)).map((day) => Number(day.slice(-2)));
    const days = new Set([...own.map(({ day }) => day), ...markedDays(id)]);
    // The number in the handle decides the roles below. viewer1 has them all; viewer13 is a
    // follower with team level 13, but no subscriber, as 13 % 9 is 4. A handle without a number
    // gives NaN, and so no role and level 0.
    const number = Number(first.viewer.handle.replace('viewer', ''));
    const detail: ViewerDetail = {
      viewer: {
        ...personOf(first, headers.host),
        isModerator: number === 1,
        isSubscriber: number % 9 === 1,
        isFollower: number % 3 === 1,
        teamLevel: number % 4 === 1 ? number : 0,
      },
      totals: totalsOf(own),
      totalDays: days.size,
      streak: streakOf(earlierStreams(), days),
      topGifts: giftsOf(own, headers.host).slice(0, 5),
      ym,
      today,
      autoDays: inMonth(own.map(({ day }) => day)),
      manualDays: inMonth(markedDays(id)),
      streamDays: inMonth(earlierStreams().map(({ day }) => day)),
      memo: notes().memos?.[id] ?? null,
    };
    response.json(detail);
  });
}
