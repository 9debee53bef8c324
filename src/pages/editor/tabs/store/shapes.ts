/** The store's records as they are drawn. */

import type {
  Balance,
  Creator,
  CreatorProfile,
  GoneWork,
  SellerData,
  SellerWork,
  StoreList,
  StoreWork,
  Subscription,
} from '../../../../rules/editor/store-records.ts';
import type { Platform } from '../../../../rules/platforms.ts';
import {
  each,
  listOf,
  maybe,
  nameOf,
  number,
  recordOf,
  type Shape,
  tableOf,
  text,
  yesOrNo,
} from '../../../../rules/shape.ts';

/** Money that nobody knows is not a number: 0 would be free. */
const money: Shape<number> = { read: number.read, none: Number.NaN };
/** One that only a newer site knows stays: a form may send it back. */
const choice = text as Shape<never>;

const WORK_FACTS = { id: number, title: nameOf, kind: choice, thumb: maybe(text) };
const TERMS = { price: money, plan: choice, platforms: listOf(text as Shape<Platform>) };

const WORK = recordOf<StoreWork>({
  ...WORK_FACTS,
  ...TERMS,
  kindLabel: text,
  by: maybe(nameOf),
  ...each(maybe(text), 'description', 'logo'),
  shop: maybe(number),
  runs: choice,
  ...each(number, 'uses', 'publishedAt'),
  ...each(yesOrNo, 'isNew', 'owned'),
  sub: maybe(recordOf<Subscription>({ paused: yesOrNo, cancelAt: number })),
});
const GONE = recordOf<GoneWork>({ ...WORK_FACTS, by: maybe(nameOf), kindLabel: text, refunded: yesOrNo });

export const PROFILE = recordOf<CreatorProfile>({
  name: nameOf,
  ...each(maybe(text), 'bio', 'logo', 'invoiceNo'),
  links: maybe(
    recordOf<NonNullable<CreatorProfile['links']>>(each(maybe(text), 'x', 'tiktok', 'youtube', 'twitch', 'kick')),
  ),
});

export const STORE_LIST = recordOf<StoreList>({
  works: listOf(WORK),
  gone: listOf(GONE),
  shops: tableOf(PROFILE),
  signedIn: yesOrNo,
});

const BALANCE = recordOf<Balance>({
  ...each(money, 'ready', 'fee', 'tax', 'get', 'waiting', 'sending'),
  ...each(maybe(number), 'nextReadyAt', 'expireAt', 'autoAt'),
  canRequest: yesOrNo,
  years: listOf(recordOf<NonNullable<Balance['years']>[number]>({ year: number, ...each(money, 'paid', 'tax') })),
});

export const CREATOR = recordOf<Creator>({
  state: choice,
  abroad: maybe(yesOrNo),
  ...each(maybe(text), 'termsHtml', 'paypalEmail'),
  residence: maybe(choice),
  payout: maybe(recordOf<NonNullable<Creator['payout']>>({ state: choice, label: maybe(text), due: maybe(number) })),
  balance: maybe(BALANCE),
});

const OWN_WORK = recordOf<SellerWork>({
  ...WORK_FACTS,
  ...TERMS,
  status: choice,
  statusLabel: text,
  ...each(maybe(text), 'description', 'reviewNote'),
  ...each(maybe(number), 'owners', 'sales', 'replaces'),
  ng: listOf(text),
});

export const SELLER = recordOf<SellerData>({
  signedIn: yesOrNo,
  me: maybe(number),
  canSell: maybe(yesOrNo),
  shop: maybe(PROFILE),
  works: listOf(OWN_WORK),
  creator: maybe(CREATOR),
  limits: maybe(recordOf<NonNullable<SellerData['limits']>>(each(maybe(number), 'thumb', 'video', 'zip'))),
});
