import type { FlatEvent } from '../../rules/live/flat-event.ts';
import { numberOr } from '../../rules/values.ts';
import { guard } from '../lib/guard.ts';
import type { Services } from '../services.ts';
import { likerKey, type ViewerPayload, viewerPayload } from './viewer.ts';

/**
 * Tells the member site who did what. Likes and arrivals come in floods, so they are merged for each viewer. Never
 * throws.
 */
export interface ViewerRelay {
  /** For the site's record of each viewer. */
  relayViewerActivity(kind: 'comment' | 'like' | 'join' | 'share', event: FlatEvent, count: number): void;
  /** For what the site does live. `userLikeTotal`: the viewer's likes in this stream, these included. */
  relayLiveLike(event: FlatEvent, likes: number, userLikeTotal: number): void;
  relayLiveFollow(event: FlatEvent, counts: FollowCounts): void;
}

export interface FollowCounts {
  totalFollows: number;
  followSeenStream: boolean;
  followSeenEver: boolean;
  /** Viewers who followed for the first time in this stream, and for the first time ever. */
  followNewStream: number;
  followNewEver: number;
}

const VIEWER_FLUSH_MS = 5000;
const LIVE_LIKE_MS = 1000;
/** The member site takes no more at once. */
const MAX_PEOPLE = 300;

export function createViewerRelay(services: Pick<Services, 'live' | 'log' | 'relay'>): ViewerRelay {
  // Each batch goes out a fixed time after its first entry, in the order in which the viewers came.
  const _viewerPending = new Map<string, { kind: string; count: number; viewer: ViewerPayload }>();
  const _liveLikePending = new Map<string, { count: number; userLikeTotal: number; viewer: ViewerPayload }>();

  function send(event: string, payload: object) {
    guard(services.log, 'overlay-relay', () => services.relay.relayEvent(event, payload));
  }

  function flushViewerActivity() {
    const batch = [..._viewerPending.values()];
    _viewerPending.clear();
    for (const { kind, count, viewer } of batch) send('viewer:activity', { kind, count, ...viewer });
  }

  function flushLiveLikes() {
    const batch = [..._liveLikePending.values()];
    _liveLikePending.clear();
    const likes = batch.reduce((sum, { count }) => sum + count, 0);
    // Everybody gets the stream's total as it was right after their likes: the site looks for every 100th like in it.
    let totalLikes = Math.max(0, (services.live.metricsStore.get('tiktok.likes') ?? 0) - likes);
    const people = batch.map(({ count, userLikeTotal, viewer }) => {
      totalLikes += count;
      return { count, userLikeTotal, totalLikes, ...viewer };
    });
    for (let i = 0; i < people.length; i += MAX_PEOPLE) send('live:likes', { people: people.slice(i, i + MAX_PEOPLE) });
  }

  return {
    relayViewerActivity(kind, event, count) {
      const viewer = viewerPayload(event);
      if (!viewer.viewerId) return;
      const added = Math.max(1, numberOr(count, 1));
      if (kind === 'comment' || kind === 'share') {
        send('viewer:activity', { kind, count: added, ...viewer });
        return;
      }
      if (_viewerPending.size === 0) setTimeout(flushViewerActivity, VIEWER_FLUSH_MS);
      const key = `${kind}\0${viewer.viewerId}`;
      _viewerPending.set(key, { kind, count: (_viewerPending.get(key)?.count ?? 0) + added, viewer });
    },

    relayLiveLike(event, likes, userLikeTotal) {
      if (likes <= 0) return;
      if (_liveLikePending.size === 0) setTimeout(flushLiveLikes, LIVE_LIKE_MS);
      const key = likerKey(event);
      const count = (_liveLikePending.get(key)?.count ?? 0) + likes;
      _liveLikePending.set(key, { count, userLikeTotal, viewer: viewerPayload(event) });
    },

    relayLiveFollow(event, counts) {
      send('live:follow', { ...counts, ...viewerPayload(event) });
    },
  };
}
