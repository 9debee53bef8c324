import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { liveNeighbours, stepsOfEvent, viewer } from '../../../test/live-neighbours.ts';
import type { TriggerData } from '../../rules/matching/trigger-match.ts';
import type { Action } from '../../rules/records.ts';
import { createViewers } from './viewers.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function start() {
  const neighbours = liveNeighbours();
  return {
    ...neighbours,
    viewers: createViewers(neighbours.services),
    data: () => neighbours.given('execute.executeActionsForTrigger').map(([, , data]) => data as TriggerData),
    lines: () => neighbours.given('feed.liveLog').map(([mark, , text]) => `${mark} ${text}`),
    sent: () => neighbours.given('relay.relayEvent'),
  };
}

test('whatever fails costs an event nothing else', async () => {
  const alice = { ...viewer('A'), comment: 'hi', likeCount: 2 };
  for (const name of ['Chat', 'Like', 'Follow', 'Subscribe', 'Member', 'Share'] as const) {
    const steps = await stepsOfEvent((services) => createViewers(services)[`handle${name}Event`]('me', 1, alice));
    expect(steps.length).toBeGreaterThan(1);
  }
});

test('likes count for the stream and for each viewer', () => {
  const { viewers, data, lines, given, services } = start();
  services.live.metricsStore.set('tiktok.likes', 85);
  const anonymous = { platform: 'youtube', likeCount: 4 };
  viewers.handleLikeEvent('me', 1, { ...viewer('A'), likeCount: 10 });
  viewers.handleLikeEvent('me', 1, { ...viewer('A'), likeCount: 5 });
  viewers.handleLikeEvent('me', 1, anonymous);
  viewers.handleLikeEvent('me', 1, anonymous);
  expect(data().map((like) => [like.likePrevTotal, like.likeCurTotal, like.likePrevUser, like.likeCurUser])).toEqual([
    [85, 95, 0, 10],
    [95, 100, 10, 15],
    [100, 104, 0, 4],
    [104, 108, 4, 8],
  ]);
  expect(given('viewerRelay.relayLiveLike').map(([, ...likes]) => likes)).toEqual([
    [10, 10],
    [5, 15],
    [4, 4],
    [4, 8],
  ]);
  expect(lines().slice(1, 3)).toEqual(['❤️ いいね: 5回（A）', '❤️ いいね: 4回（視聴者）']);
});

test('a bundle of subscriptions counts each; the site hears of it before any rule runs', () => {
  const { viewers, data, lines, sent, names, services } = start();
  expect(services.live.metricsStore.has('tiktok.subs')).toBe(false);
  viewers.handleSubscribeEvent('me', 1, { ...viewer('A'), subCount: 5 });
  viewers.handleSubscribeEvent('me', 1, { ...viewer('A'), subCount: Number.NaN });
  expect(data()).toMatchObject([
    { subCount: 5, subPrevTotal: 0, subCurTotal: 5 },
    { subCount: 1, subCurTotal: 6 },
  ]);
  expect(lines()).toEqual(['⭐ サブスク: A（5個まとめて）', '⭐ サブスク: A']);
  expect(sent()[0]).toMatchObject(['subscribe:received', { count: 5, totalSubs: 5, viewerId: 'id-A' }]);
  expect(names().indexOf('relay.relayEvent')).toBeLessThan(names().indexOf('execute.getMatchingActions'));
});

test('a comment reaches the rules whole and the site cut', () => {
  const { viewers, data, sent, lines } = start();
  const comment = 'あ'.repeat(400);
  viewers.handleChatEvent('me', 1, { ...viewer('A'), comment });
  expect(data()).toMatchObject([{ comment, viewerName: 'A' }]);
  expect(sent()).toMatchObject([['comment:received', { comment: comment.slice(0, 300), uniqueId: 'A' }]]);
  expect(lines()).toEqual([`💬 A: ${comment}`]);
});

/** With a rule that counts each viewer once ever, when `ever` is set. The site answers after the given time. */
function startFollows({ ever = true, had = false, answerMs = 0 }) {
  const started = start();
  const { services } = started;
  services.connections.connections.set('me', { setId: 1, platform: 'tiktok', tiktokLive: null });
  const rule = { triggerType: 'follow', triggerData: { followRepeat: ever ? 'forever' : 'stream' }, enabled: false };
  services.db.getActionsForSet = () => [rule as unknown as Action];
  const askSite = vi.fn(
    () => new Promise((resolve) => setTimeout(() => resolve(answerMs < 1500 ? { had } : undefined), answerMs)),
  );
  if (services.relay) services.relay.askSite = askSite;
  return {
    ...started,
    askSite,
    follow: (name: string) => started.viewers.handleFollowEvent('me', 1, viewer(name)),
    seen: () => started.data().map((follow) => [follow.followSeenStream, follow.followSeenEver]),
    counts: () => started.data().map((follow) => [follow.followCurTotal, follow.followNewStream, follow.followNewEver]),
    told: () => started.given('viewerRelay.relayLiveFollow').map(([, counts]) => counts),
  };
}

test('a follow waits for the site when a rule needs to know whether it is the first ever', async () => {
  const { follow, seen, counts, told, askSite } = startFollows({ had: true, answerMs: 400 });
  void follow('A');
  await vi.advanceTimersByTimeAsync(300);
  void follow('B');
  expect(seen()).toEqual([]);
  await vi.advanceTimersByTimeAsync(100);
  // The later follow is in the totals already, but not in this one's.
  expect(seen()).toEqual([[false, true]]);
  expect(counts()).toEqual([[1, 1, 0]]);
  expect(told()).toEqual([
    { totalFollows: 1, followSeenStream: false, followSeenEver: true, followNewStream: 1, followNewEver: 0 },
  ]);
  expect(askSite).toHaveBeenCalledWith('viewer:follow', expect.objectContaining({ viewerId: 'id-A' }), 1500);
  await vi.advanceTimersByTimeAsync(300);
  expect(counts()[1]).toEqual([2, 2, 0]);
});

test('without an answer a viewer is new, but not twice in one stream', async () => {
  const { follow, seen, counts } = startFollows({ answerMs: 1500 });
  for (const name of ['A', 'A', 'B']) {
    void follow(name);
    await vi.advanceTimersByTimeAsync(1500);
  }
  expect(seen()).toEqual([
    [false, false],
    [true, true],
    [false, false],
  ]);
  expect(counts()).toEqual([
    [1, 1, 1],
    [2, 1, 1],
    [3, 2, 2],
  ]);
});

test('when no rule needs the answer, a follow runs at once and the site learns of it later', async () => {
  const { follow, counts, told, askSite } = startFollows({ ever: false, answerMs: 400 });
  void follow('A');
  expect(counts()).toEqual([[1, 1, 0]]);
  expect(askSite).toHaveBeenCalledOnce();
  expect(told()).toEqual([]);
  await vi.advanceTimersByTimeAsync(400);
  expect(told()).toMatchObject([{ followSeenEver: false, followNewEver: 1 }]);
});

test('a test viewer is new each time and nobody is asked', () => {
  const { follow, seen, counts, told, askSite } = startFollows({});
  void follow('test:sample1');
  void follow('test:sample1');
  expect(seen()).toEqual([
    [false, false],
    [false, false],
  ]);
  expect(counts()).toEqual([
    [1, 1, 1],
    [2, 2, 2],
  ]);
  expect(told()).toHaveLength(2);
  expect(askSite).not.toHaveBeenCalled();
});

test('a follow whose rules fail says so and still reaches the site', async () => {
  const { follow, fail, log, told } = startFollows({ ever: false });
  fail('execute.executeActionsForTrigger');
  void follow('A');
  await vi.advanceTimersByTimeAsync(0);
  expect(log.warn.mock.calls).toEqual([['trigger', 'フォローの処理に失敗: broken']]);
  expect(told()).toHaveLength(1);
});
