import { expect, test } from 'vitest';
import { toCommonEvent } from './messages.ts';

test.each([
  ['names, as written', { gifted_usernames: ['ren', 'ren', 'aoi'], gifted_total: 5, id: 'b1' }, 3, 'gs:mika:b1'],
  ['names under their other field', { usernames: ['ren', 'aoi'] }, 2, 'gs:mika:ren,aoi'],
  ['a total', { gifted_usernames: [], gifted_total: 5, gifter_total: 900, correlation_id: 'c1' }, 5, 'gs:mika:c1'],
  ['a number as text', { gifted_total: 0, quantity: '20' }, 20, 'gs:mika:20'],
  ['only what was ever given', { gifter_total: 900 }, undefined, undefined],
])('a bundle of subscriptions counts by %s', (_case, gifts, count, dedupId) => {
  const bundle = toCommonEvent('GiftedSubscriptionsEvent', { gifter: { id: 71, slug: 'mika' }, ...gifts });
  expect(bundle?.event).toEqual(
    count && { kind: 'subscribe', count, who: { id: '71', handle: 'mika', nickname: 'mika', avatarUrl: '' } },
  );
  expect(bundle?.dedupId).toBe(dedupId);
});

test.each([
  [{ username: 'mika', months: 1 }, 's:mika:'],
  [{ user: { slug: 'mika' }, created_at: '2026-01-01' }, 's:mika:2026-01-01'],
  [{ subscriber_username: 'mika', id: 5 }, 's:5'],
])('a subscription names the viewer in one field or another: %j', (payload, dedupId) => {
  const subscription = toCommonEvent('ChannelSubscriptionEvent', payload);
  expect(subscription).toMatchObject({ dedupId, event: { count: 1, who: { handle: 'mika' } } });
});
