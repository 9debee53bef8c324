/** The member site's records as they are drawn. */

import type {
  BattleFan,
  BattleRecord,
  GiftCount,
  GiftScene,
  GiftTotal,
  Recording,
  RecordingList,
  StreamDay,
  Supporter,
  ViewerDetail,
  ViewerList,
  ViewerMemo,
  ViewerMore,
  ViewerReview,
  ViewerRow,
  ViewerSite,
} from '../../../../rules/editor/viewer-records.ts';
import { PLATFORMS } from '../../../../rules/platforms.ts';
import {
  each,
  idOf,
  listOf,
  maybe,
  nameOf,
  number,
  oneOf,
  recordOf,
  type Shape,
  text,
  yesOrNo,
} from '../../../../rules/shape.ts';
import { numberOr } from '../../../../rules/values.ts';

/**
 * Serves twice: as the values a person's platform may have, and as the keys of the counts by site.
 */
const SITES: readonly ViewerSite[] = [...PLATFORMS, 'unknown'];
/**
 * Plain fields and not yet a record, so that they can be spread into each record about a person. A
 * field added here reaches all of those.
 */
const PERSON = {
  ...each(maybe(nameOf), 'nickname', 'uniqueId'),
  avatarUrl: maybe(text),
  platform: maybe(oneOf(SITES, 'unknown')),
};
/**
 * One gift with its count, for a viewer's top gifts as well as for a stream's gifts.
 */
const GIFT = recordOf<GiftCount>({ name: nameOf, count: number, imageUrl: maybe(text) });

/**
 * The ranking tells people apart by viewerId when it joins pages, so two rows with the same one
 * become a single row.
 */
const ROW = recordOf<ViewerRow>({
  ...PERSON,
  ...each(text, 'viewerId', 'lastDay'),
  ...each(number, 'coins', 'gifts', 'comments', 'likes', 'days'),
  topGift: maybe(GIFT),
});
const OF_SITE = recordOf<{ viewers: number }>({ viewers: number });

/**
 * The ranking reads two of these fields itself: today sets the day that the tab counts from, and
 * empty makes it show the sample list in place of the rows.
 */
export const VIEWER_LIST = recordOf<ViewerList>({
  rows: listOf(ROW),
  summary: recordOf<ViewerList['summary']>(each(number, 'coins', 'viewers', 'comments', 'likes')),
  sites: recordOf<ViewerList['sites']>(each(maybe(OF_SITE), ...SITES)),
  matched: number,
  today: text,
  giftsSince: maybe(text),
  empty: maybe(yesOrNo),
});

/**
 * Each field may be missing, which is why the type is partial. It is a shape of its own and also
 * the memo within a viewer's detail.
 */
export const MEMO = recordOf<Partial<ViewerMemo>>({
  ...each(maybe(text), 'callName', 'birthday', 'memo'),
  tags: maybe(listOf(text)),
});

/**
 * The viewer here has the common fields of a person and some marks of their own. The three lists
 * of days hold numbers, while ym and today are texts.
 */
export const VIEWER_DETAIL = recordOf<ViewerDetail>({
  viewer: recordOf<ViewerDetail['viewer']>({
    ...PERSON,
    ...each(maybe(yesOrNo), 'isModerator', 'isSubscriber', 'isFollower'),
    teamLevel: maybe(number),
  }),
  totals: recordOf<ViewerDetail['totals']>(each(number, 'coins', 'gifts', 'comments', 'likes')),
  ...each(number, 'totalDays', 'streak'),
  ...each(text, 'ym', 'today'),
  ...each(listOf(number), 'autoDays', 'manualDays', 'streamDays'),
  topGifts: listOf(GIFT),
  memo: maybe(MEMO),
});

/**
 * Written by hand because a point is a list and not a record: seconds, our points, their points.
 * The order matters, since battleStats and battleLines take the values by place. What isn't a list
 * is no point, and 0 is the fallback for each of the three.
 */
const POINT: Shape<BattleRecord['points'][number]> = {
  read: (value) =>
    Array.isArray(value) ? [numberOr(value[0], 0), numberOr(value[1], 0), numberOr(value[2], 0)] : undefined,
  none: [0, 0, 0],
};
/**
 * Shared by the review and by MORE, so a change here affects both. The result is read as any text,
 * because resultWord and the result's tag have an answer for words they don't know.
 */
const BATTLE = recordOf<BattleRecord>({
  id: idOf,
  ...each(nameOf, 'oppName', 'oppHandle'),
  ...each(text, 'day', 'oppAvatar', 'result'),
  ...each(number, 'endMs', 'my', 'opp', 'gloves', 'oppGloves'),
  fans: listOf(recordOf<BattleFan>({ ...each(text, 'id', 'avatar'), name: nameOf, score: number })),
  points: listOf(POINT),
});

/**
 * The type of one entry in a list that the review may lack.
 */
type Entry<Name extends 'streams' | 'nonGift' | 'slow' | 'longs'> = NonNullable<ViewerReview[Name]>[number];

/**
 * The parts of returnRate may be missing one by one, and returnNote chooses its text by which of
 * them is. The numbers before and recent are both needed, since the view subtracts one from the
 * other.
 */
export const REVIEW = recordOf<ViewerReview>({
  streams: listOf(recordOf<Entry<'streams'>>({ day: text, ...each(number, 'first', 'again', 'regular') })),
  returnRate: maybe(recordOf<NonNullable<ViewerReview['returnRate']>>(each(maybe(number), 'now', 'before', 'nowN'))),
  ...each(maybe(number), 'nonGiftN', 'slowN'),
  battles: listOf(BATTLE),
  nonGift: listOf(recordOf<Entry<'nonGift'>>({ ...PERSON, ...each(number, 'comments', 'shares', 'likes') })),
  slow: listOf(recordOf<Entry<'slow'>>({ ...PERSON, ...each(number, 'before', 'recent'), lastDay: text })),
  longs: listOf(recordOf<Entry<'longs'>>({ ...PERSON, since: text, ...each(number, 'total', 'span') })),
});

const SUPPORTER = recordOf<Supporter>({ ...PERSON, coins: number });
const STREAM = recordOf<StreamDay>({
  day: text,
  ...each(number, 'firstAt', 'lastAt', 'sessions', 'minutes', 'coins', 'battlePts', 'battles', 'viewers', 'first'),
  top: maybe(SUPPORTER),
  supporters: maybe(listOf(SUPPORTER)),
  gifts: listOf(GIFT),
});
/**
 * Its top person is measured by how many of this gift they sent, not by coins, and so isn't a
 * SUPPORTER.
 */
const GIVEN = recordOf<GiftTotal>({
  name: nameOf,
  imageUrl: maybe(text),
  ...each(number, 'count', 'coins', 'senders'),
  top: maybe(recordOf<NonNullable<GiftTotal['top']>>({ ...PERSON, count: number })),
});

/**
 * The numbers in prev may each be missing, and so may prev as a whole.
 */
export const MORE = recordOf<ViewerMore>({
  streams: listOf(STREAM),
  gifts: listOf(GIVEN),
  battles: listOf(BATTLE),
  prev: maybe(
    recordOf<NonNullable<ViewerMore['prev']>>(
      each(maybe(number), 'days', 'coins', 'viewers', 'battlePts', 'giftCoins'),
    ),
  ),
  today: text,
});

/**
 * The names with underscores are the keys of the answer itself, so they must stay as they are.
 */
const RECORDING = recordOf<Recording>({
  recording: text,
  ...each(maybe(text), 'started_at', 'ended_at'),
  days_left: number,
  stats: maybe(
    recordOf<NonNullable<Recording['stats']>>(
      each(maybe(number), 'span_min', 'coins', 'gifts', 'comments', 'likes', 'peak'),
    ),
  ),
});
export const RECORDINGS = recordOf<RecordingList>({ recordings: listOf(RECORDING), keepDays: number });
/**
 * A bare list, where the other exported shapes are records.
 */
export const SCENES = listOf(recordOf<GiftScene>(each(number, 'start', 'end')));
