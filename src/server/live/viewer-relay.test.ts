import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { liveNeighbours, viewer } from '../../../test/live-neighbours.ts';
import { createViewerRelay } from './viewer-relay.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function start() {
  const { services, given } = liveNeighbours();
  return { services, relay: createViewerRelay(services), sent: () => given('relay.relayEvent') };
}

test('likes and arrivals of a viewer are merged for 5 s, the rest goes out at once', () => {
  const { relay, sent } = start();
  relay.relayViewerActivity('like', viewer('A'), 2);
  relay.relayViewerActivity('like', { ...viewer('A'), isSubscriber: true, followInfo: { followStatus: 2 } }, 5);
  relay.relayViewerActivity('join', viewer('A'), 1);
  relay.relayViewerActivity('like', { uniqueId: 'without id' }, 9);
  vi.advanceTimersByTime(4999);
  relay.relayViewerActivity('like', viewer('B'), 0);
  expect(sent()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(sent()).toEqual([
    [
      'viewer:activity',
      {
        kind: 'like',
        count: 7,
        viewerId: 'id-A',
        platform: 'tiktok',
        uniqueId: 'A',
        nickname: 'A',
        profilePictureUrl: '',
        isFollower: 1,
        isSubscriber: 1,
        isModerator: null,
        isNewGifter: null,
        gifterLevel: null,
        teamLevel: null,
        topGifterRank: null,
        followerCount: null,
      },
    ],
    ['viewer:activity', expect.objectContaining({ kind: 'join', count: 1 })],
    ['viewer:activity', expect.objectContaining({ kind: 'like', count: 1, viewerId: 'id-B' })],
  ]);
  relay.relayViewerActivity('share', viewer('A'), 1);
  relay.relayViewerActivity('join', viewer('A'), 1);
  expect(sent()).toHaveLength(4);
  vi.advanceTimersByTime(5000);
  expect(sent()).toHaveLength(5);
});

test('each liker gets the total of the stream as it was after their likes', () => {
  const { relay, sent, services } = start();
  services.live.metricsStore.set('tiktok.likes', 1000);
  relay.relayLiveLike(viewer('A'), 2, 2);
  relay.relayLiveLike(viewer('B'), 3, 30);
  relay.relayLiveLike(viewer('A'), 3, 5);
  relay.relayLiveLike(viewer('C'), 0, 0);
  vi.advanceTimersByTime(1000);
  const [event, { people }] = sent()[0] as [string, { people: object[] }];
  expect(event).toBe('live:likes');
  expect(people).toMatchObject([
    { viewerId: 'id-A', count: 5, userLikeTotal: 5, totalLikes: 997 },
    { viewerId: 'id-B', count: 3, userLikeTotal: 30, totalLikes: 1000 },
  ]);
  expect(people).toHaveLength(2);
});

test('nobody is left out of a flood of likes', () => {
  const { relay, sent } = start();
  for (let i = 0; i < 650; i++) relay.relayLiveLike(viewer(`v${i}`), 1, 1);
  vi.advanceTimersByTime(1000);
  const people = sent().map(([, body]) => (body as { people: { totalLikes: number }[] }).people);
  expect(people.map((part) => part.length)).toEqual([300, 300, 50]);
  // The totals were reset meanwhile, so they count from 0.
  expect(people[2]?.at(-1)).toMatchObject({ uniqueId: 'v649', totalLikes: 650 });
});
