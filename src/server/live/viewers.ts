import type { FlatEvent } from '../../rules/live/flat-event.ts';
import { cutText } from '../../rules/text.ts';
import { countOf, numberOr } from '../../rules/values.ts';
import { guard } from '../lib/guard.ts';
import type { Services } from '../services.ts';
import { createFollowHandler } from './follows.ts';
import { appTriggerData, celebrateInGame, failureLog, runRules } from './run-rules.ts';
import { likerKey, viewerKey, viewerName, viewerPayload } from './viewer.ts';

/** What viewers do besides sending gifts. The rules that run are those of the primary connection's set. */
export interface Viewers {
  handleChatEvent(username: string, setId: number | null, event: FlatEvent): void;
  handleLikeEvent(username: string, setId: number | null, event: FlatEvent): void;
  /** Settles when the follow is handled, which can take an answer of the member site. Nobody needs to wait. */
  handleFollowEvent(username: string, setId: number | null, event: FlatEvent): Promise<void>;
  handleSubscribeEvent(username: string, setId: number | null, event: FlatEvent): void;
  handleMemberEvent(username: string, setId: number | null, event: FlatEvent): void;
  handleShareEvent(username: string, setId: number | null, event: FlatEvent): void;
}

export type Neighbours = Pick<
  Services,
  | 'connections'
  | 'db'
  | 'execute'
  | 'feed'
  | 'gameTexts'
  | 'live'
  | 'log'
  | 'overlayPush'
  | 'relay'
  | 'screenEffects'
  | 'ttsApp'
  | 'viewerRelay'
>;

const COMMENT_MAX = 300;

export function createViewers(services: Neighbours): Viewers {
  /** Adds to one of the stream's totals and gives the new one. */
  function addToTotal(name: 'tiktok.likes' | 'tiktok.subs', count: number): number {
    const total = (services.live.metricsStore.get(name) ?? 0) + count;
    services.live.metricsStore.set(name, total);
    return total;
  }

  function relayActivity(kind: 'comment' | 'like' | 'join' | 'share', event: FlatEvent, count: number) {
    guard(services.log, 'overlay-relay', () => services.viewerRelay.relayViewerActivity(kind, event, count));
  }

  return {
    handleChatEvent(username, _setId, event) {
      const { log } = services;
      const { uniqueId = '', comment = '', profilePictureUrl, platform } = event;
      guard(log, 'live', () => services.feed.liveLog('💬', platform, `${uniqueId}: ${comment}`, username));
      const data = appTriggerData('comment', event, 0);
      guard(failureLog(services, 'chat'), 'trigger', () =>
        services.execute.executeActionsForTrigger(username, 'chat', data),
      );
      guard(log, 'effects', () => services.screenEffects.fireLiveEffects(username, 'comment', event, data, 1));
      guard(log, 'mc', () => services.gameTexts.showChat(username, viewerName(event), comment, platform));
      guard(log, 'tts', () => services.ttsApp.onEvent('comment', event));
      relayActivity('comment', event, 1);
      guard(log, 'live', () => services.db.addViewerComment(viewerKey(event), viewerName(event), profilePictureUrl, 1));
      guard(log, 'overlay-relay', () =>
        services.relay.relayEvent('comment:received', {
          comment: cutText(comment, COMMENT_MAX),
          ...viewerPayload(event),
        }),
      );
    },

    handleLikeEvent(username, _setId, event) {
      const { live, log } = services;
      const { profilePictureUrl, platform } = event;
      const likes = numberOr(event.likeCount, 0);
      const name = viewerName(event);
      guard(log, 'live', () =>
        services.feed.liveLog('❤️', platform, `いいね: ${likes}回（${name || '視聴者'}）`, username),
      );

      const totalLikes = addToTotal('tiktok.likes', likes);
      const liker = likerKey(event);
      const userLikeTotal = (live.likeCumByUser.get(liker) ?? 0) + likes;
      live.likeCumByUser.set(liker, userLikeTotal);
      guard(log, 'live', () => services.db.addViewerLike(viewerKey(event), name, profilePictureUrl, likes));
      relayActivity('like', event, likes);
      guard(log, 'overlay-relay', () => services.viewerRelay.relayLiveLike(event, likes, userLikeTotal));
      guard(log, 'live', () => services.overlayPush.relayNotify());

      const data = appTriggerData('like', event, likes, { totalLikes, userLikeTotal });
      const what = `like +${likes}（視聴者累計${userLikeTotal}／配信累計${totalLikes}）`;
      const matched = runRules(services, username, 'like', data, what);
      guard(log, 'effects', () => services.screenEffects.fireLiveEffects(username, 'like', event, data, likes));
      guard(log, 'mc', () => services.gameTexts.showEventChat(username, 'like', name, likes, platform));
      celebrateInGame(services, username, matched, event);
    },

    handleFollowEvent: createFollowHandler(services),

    handleSubscribeEvent(username, _setId, event) {
      const { log } = services;
      const { uniqueId = '', platform } = event;
      const count = Math.max(1, countOf(event.subCount));
      const bundle = count > 1 ? `（${count}個まとめて）` : '';
      guard(log, 'live', () => services.feed.liveLog('⭐', platform, `サブスク: ${uniqueId}${bundle}`, username));

      const totalSubs = addToTotal('tiktok.subs', count);
      // First of all: what the site sees of the total without having seen this, it counts as missed.
      guard(log, 'overlay-relay', () =>
        services.relay.relayEvent('subscribe:received', { count, totalSubs, ...viewerPayload(event) }),
      );
      const data = appTriggerData('subscribe', event, count, { totalSubs });
      const matched = runRules(services, username, 'subscribe', data, `subscribe ${uniqueId} ×${count}`);
      guard(log, 'effects', () => services.screenEffects.fireLiveEffects(username, 'subscribe', event, data, count));
      celebrateInGame(services, username, matched, event);
    },

    handleMemberEvent(username, _setId, event) {
      guard(services.log, 'mc', () =>
        services.gameTexts.showEventChat(username, 'member', viewerName(event), undefined, event.platform),
      );
      guard(services.log, 'tts', () => services.ttsApp.onEvent('join', event));
      relayActivity('join', event, 1);
    },

    handleShareEvent(username, _setId, event) {
      guard(services.log, 'mc', () =>
        services.gameTexts.showEventChat(username, 'share', viewerName(event), undefined, event.platform),
      );
      relayActivity('share', event, 1);
    },
  };
}
