import type { Action } from '../records.ts';
import { countOf, isKeyOf, numberOr } from '../values.ts';
import type { TriggerType } from './triggers.ts';

/** What viewers can do. Each kind sets off the rules of one trigger type. */
export type EventKind = Exclude<TriggerType, 'chat' | 'custom'> | 'comment';

/** One viewer's doing, in the form that all platforms share. */
export type LiveEvent = Readonly<{
  /** An `EventKind`. Any other is an event that no rule answers. */
  kind: string;
  /** "tiktok", "youtube", "kick" or "twitch". Readers of a single platform leave it out. */
  platform?: string | undefined;
  who?: Readonly<{
    id?: string | undefined;
    handle?: string | undefined;
    nickname?: string | undefined;
    avatarUrl?: string | undefined;
  }>;
  /** Gifts, likes, follows or subscriptions that this one event stands for. */
  count?: number | undefined;
  giftName?: string | undefined;
  giftId?: string | number | null | undefined;
  /** The price of one gift. */
  giftDiamond?: number | undefined;
  text?: string | undefined;
}>;

/** What the stream has counted so far, this event included. Each kind reads its own. */
export type LiveCounts = Readonly<{
  /** Gifts count this many times while a multiplier runs. */
  actFactor?: number;
  totalLikes?: number;
  userLikeTotal?: number;
  totalFollows?: number;
  followSeenStream?: boolean;
  followSeenEver?: boolean;
  /** First-time followers, of this stream and ever. */
  followNewStream?: number | null;
  followNewEver?: number | null;
  totalSubs?: number;
}>;

/**
 * An event as rules see it, and as the steps of a rule that fires hand it on. A rule that runs without a viewer's event
 * gets only the fields that it needs.
 */
export type TriggerData = {
  viewerName?: string;
  viewerHandle?: string;
  viewerIcon?: string;
  platform?: string;
  /** A test send, not a viewer. */
  test?: boolean;

  giftName?: string;
  giftId?: string | number | null;
  giftIcon?: string;
  /** With the multiplier in it. Nobody may apply it a second time. */
  giftCount?: number;
  /** Gifts of the same streak have come before. */
  streakGoesOn?: boolean;
  /** The price of one gift, never multiplied. */
  diamondCount?: number;

  likeCount?: number;
  likeCurTotal?: number;
  likePrevTotal?: number;
  likeCurUser?: number;
  likePrevUser?: number;

  followCount?: number;
  followCurTotal?: number;
  followPrevTotal?: number;
  followSeenStream?: boolean;
  followSeenEver?: boolean;
  followNewStream?: number | null;
  followNewEver?: number | null;

  subCount?: number;
  subCurTotal?: number;
  subPrevTotal?: number;

  comment?: string;

  /** Only this rule fires: the stream's coins have reached its next step. */
  __coinFireActionId?: number;
  /** Only this action runs, whatever its trigger: a wheel or roulette of the member site has hit it. */
  __onlyActionId?: number | string;
  /** How many such hits in a row led here. */
  __outcomeDepth?: number;
  /** The gift is a roulette's result. Nobody has paid for it, so no coin rule answers it. */
  fromRoulette?: boolean;
};

/** What rules read of each kind of event. */
const READ: Readonly<Record<EventKind, (event: LiveEvent, now: LiveCounts) => TriggerData>> = {
  gift: ({ giftName, giftId, giftDiamond, count }, { actFactor }) => ({
    giftName: giftName ?? '',
    // Without an id the gift is found by its name; an empty one would fail every rule that has ids.
    giftId: giftId === '' ? null : (giftId ?? null),
    giftCount: countOf(count) * countOf(actFactor),
    diamondCount: numberOr(giftDiamond, 0),
  }),
  like({ count }, { totalLikes, userLikeTotal }) {
    const likeCount = numberOr(count, 0);
    const likeCurTotal = numberOr(totalLikes, 0);
    const likeCurUser = numberOr(userLikeTotal, 0);
    return {
      likeCount,
      likeCurTotal,
      likePrevTotal: before(likeCurTotal, likeCount),
      likeCurUser,
      likePrevUser: before(likeCurUser, likeCount),
    };
  },
  follow({ count }, { totalFollows, followSeenStream, followSeenEver, followNewStream, followNewEver }) {
    const followCount = numberOr(count, 0);
    const followCurTotal = numberOr(totalFollows, 0);
    return {
      followCount,
      followCurTotal,
      followPrevTotal: before(followCurTotal, followCount),
      followSeenStream: Boolean(followSeenStream),
      followSeenEver: Boolean(followSeenEver),
      followNewStream: followNewStream == null ? null : numberOr(followNewStream, 0),
      followNewEver: followNewEver == null ? null : numberOr(followNewEver, 0),
    };
  },
  subscribe({ count }, { totalSubs }) {
    const subCount = Math.max(1, countOf(count));
    const subCurTotal = numberOr(totalSubs, 0);
    return { subCount, subCurTotal, subPrevTotal: before(subCurTotal, subCount) };
  },
  comment: ({ text }) => ({ comment: text ?? '' }),
};

export function toTriggerData(event?: LiveEvent | null, counts?: LiveCounts | null): TriggerData {
  const { kind = '', platform, who } = event ?? {};
  return {
    viewerName: who?.nickname || who?.handle || '',
    viewerHandle: who?.handle || '',
    platform: platform || '',
    ...(event && isKeyOf(READ, kind) && READ[kind](event, counts ?? {})),
  };
}

/** Below 0, a missing total would look like a multiple that was just passed. */
function before(total: number, increase: number): number {
  return Math.max(0, total - increase);
}

export type RunPlan = { times: number; delayMs: number; intervalMs: number };

/** How often a rule that fires runs: its repeats for each gift, or for each subscription. There is no upper limit. */
export function planRuns(
  rule: Pick<Action, 'triggerType' | 'triggerData' | 'repeatCount'> & Partial<Pick<Action, 'delayMs' | 'intervalMs'>>,
  data: TriggerData,
): RunPlan {
  let units = countOf(data.giftCount);
  if (rule.triggerType === 'subscribe') {
    // A rule on the total has counted the subscriptions already.
    units = (rule.triggerData?.mode ?? 'each') === 'each' ? Math.max(1, countOf(data.subCount)) : 1;
  }
  return {
    times: Math.max(1, Math.round(countOf(rule.repeatCount) * units)),
    delayMs: Math.max(0, numberOr(rule.delayMs, 0)),
    intervalMs: Math.max(0, numberOr(rule.intervalMs, 0)),
  };
}
