import type { Platform } from '../platforms.ts';

/** What the member site has counted of the streamer's broadcasts, as the editor gets it. Days are "2026-03-05". */

/** Where somebody watched. On two sites one person is two viewers. */
export type ViewerSite = Platform | 'unknown';

export type Person = Readonly<{
  nickname?: string;
  /** The handle, perhaps with an "@" in front. */
  uniqueId?: string;
  avatarUrl?: string;
  platform?: ViewerSite;
}>;

export type GiftCount = Readonly<{ name: string; count: number; imageUrl?: string | null }>;

/** The viewers of a period, page by page. */
export type ViewerList = Readonly<{
  rows: readonly ViewerRow[];
  /** Of the period and the site that were asked for, whatever the search. */
  summary: ViewerTotals;
  sites: Readonly<Partial<Record<ViewerSite, { viewers: number }>>>;
  /** How many there are on all pages. */
  matched: number;
  today: string;
  /** The first day with a record of favourite gifts. */
  giftsSince?: string;
  /** The account has no records at all. */
  empty?: boolean;
}>;

export type ViewerTotals = Readonly<Record<'coins' | 'viewers' | 'comments' | 'likes', number>>;

export type ViewerRow = Person &
  Readonly<{
    viewerId: string;
    coins: number;
    gifts: number;
    comments: number;
    likes: number;
    /** With those that the streamer has marked. */
    days: number;
    lastDay: string;
    topGift?: GiftCount | null;
  }>;

/** One viewer, and a month of attendance. */
export type ViewerDetail = Readonly<{
  viewer: Person &
    Readonly<Partial<Record<'isModerator' | 'isSubscriber' | 'isFollower', boolean>>> & { teamLevel?: number };
  totals: Readonly<Record<'coins' | 'gifts' | 'comments' | 'likes', number>>;
  totalDays: number;
  /** Days in a row. */
  streak: number;
  topGifts: readonly GiftCount[];
  /** "2026-03" */
  ym: string;
  today: string;
  /** Days of the month, from 1: the viewer came, the streamer says so, there was a broadcast. */
  autoDays: readonly number[];
  manualDays: readonly number[];
  streamDays: readonly number[];
  memo?: Partial<ViewerMemo> | null;
}>;

export type ViewerMemo = Readonly<{
  callName: string;
  /** "03-05", or empty. */
  birthday: string;
  tags: readonly string[];
  memo: string;
}>;

/** How the audience is doing, whatever the period. */
export type ViewerReview = Readonly<{
  /** Oldest first, with how many came for the first time, up to the fourth, and more often. */
  streams?: readonly Readonly<{ day: string; first: number; again: number; regular: number }>[];
  /** How many per cent of a month's new viewers came again. */
  returnRate?: Readonly<{ now?: number | null; before?: number | null; nowN?: number | null }>;
  nonGiftN?: number;
  slowN?: number;
  battles?: readonly BattleRecord[];
  nonGift?: readonly (Person & Readonly<Record<'comments' | 'shares' | 'likes', number>>)[];
  slow?: readonly (Person & Readonly<{ before: number; recent: number; lastDay: string }>)[];
  longs?: readonly (Person & Readonly<{ since: string; total: number; span: number }>)[];
}>;

export type BattleRecord = Readonly<{
  id: string | number;
  day: string;
  endMs: number;
  oppName: string;
  oppHandle: string;
  oppAvatar: string;
  /** "win", "lose", "cut" for one that was recorded in part; anything else is a draw. */
  result: string;
  my: number;
  opp: number;
  gloves: number;
  oppGloves: number;
  /** Best first. */
  fans: readonly BattleFan[];
  /** Seconds since the start, and both sides' points by then. */
  points: readonly (readonly [seconds: number, my: number, opp: number])[];
}>;

export type BattleFan = Readonly<{ id: string; name: string; avatar: string; score: number }>;

/** The streams, gifts and battles of a period. */
export type ViewerMore = Readonly<{
  /** A day each, newest first. */
  streams: readonly StreamDay[];
  /** Most coins first. */
  gifts: readonly GiftTotal[];
  battles: readonly BattleRecord[];
  /** Of as many days just before. 0 where nothing is compared. */
  prev?: Readonly<Partial<Record<'days' | 'coins' | 'viewers' | 'battlePts' | 'giftCoins', number>>> | null;
  today: string;
}>;

export type StreamDay = Readonly<{
  day: string;
  /** 0 when unknown. */
  firstAt: number;
  lastAt: number;
  sessions: number;
  /** 0 when it wasn't recorded. */
  minutes: number;
  coins: number;
  battlePts: number;
  battles: number;
  viewers: number;
  first: number;
  top?: Supporter | null;
  supporters?: readonly Supporter[];
  gifts?: readonly GiftCount[];
}>;

export type Supporter = Person & Readonly<{ coins: number }>;

export type GiftTotal = Readonly<{
  name: string;
  imageUrl?: string | null;
  count: number;
  coins: number;
  senders: number;
  top?: (Person & Readonly<{ count: number }>) | null;
}>;

/** The videos of the latest broadcasts. */
export type RecordingList = Readonly<{ recordings: readonly Recording[]; keepDays: number }>;

export type Recording = Readonly<{
  recording: string;
  started_at?: string | null;
  ended_at?: string | null;
  days_left: number;
  stats?: Readonly<
    Partial<Record<'span_min' | 'coins' | 'gifts' | 'comments' | 'likes' | 'peak', number | null>>
  > | null;
}>;

/** Seconds from the start of the video. */
export type GiftScene = Readonly<{ start: number; end: number }>;
