import { followerKey, followRepeatOf } from '../../rules/matching/trigger-match.ts';
import type { TriggerSettings } from '../../rules/records.ts';
import { asRecord } from '../../rules/values.ts';
import { guard } from '../lib/guard.ts';
import { appTriggerData, celebrateInGame, runRules } from './run-rules.ts';
import { viewerName, viewerPayload } from './viewer.ts';
import type { Neighbours, Viewers } from './viewers.ts';

/** The member site's answer is worth a short wait, but no follow may hang on it. */
const ANSWER_LIMIT_MS = 1500;

/**
 * Follows cost nothing and can be repeated, so rules can ask for a viewer's first one. The first of the stream is known
 * here; the first ever only the member site knows. Rules wait for its answer when one of them needs it.
 */
export function createFollowHandler(services: Neighbours): Viewers['handleFollowEvent'] {
  /** Whether any rule or screen effect counts each viewer once ever. In doubt they do, so that none runs on a guess. */
  function followEverInUse(username: string): boolean {
    const asksEver = (type: string, data: TriggerSettings) => type === 'follow' && followRepeatOf(data) === 'forever';
    try {
      if (!services.db.getUser(username)) return false;
      const setId = services.connections.connections.get(username)?.setId;
      const rules = setId ? services.db.getActionsForSet(setId) : [];
      return (
        rules.some(({ triggerType, triggerData }) => asksEver(triggerType, triggerData)) ||
        services.screenEffects.liveEffects().some(({ trigger }) => asksEver(trigger.type, trigger.data))
      );
    } catch {
      return true;
    }
  }

  /** Without an answer it is the viewer's first follow. */
  async function followedBefore(viewer: object): Promise<boolean> {
    try {
      return asRecord(await services.relay.askSite('viewer:follow', viewer, ANSWER_LIMIT_MS)).had === true;
    } catch {
      return false;
    }
  }

  return async (username, _setId, event) => {
    const { live, log } = services;
    const { uniqueId = '', userId, platform } = event;
    guard(log, 'live', () => services.feed.liveLog('👤', platform, `フォロー: ${uniqueId}`, username));
    guard(log, 'tts', () => services.ttsApp.onEvent('follow', event));

    const totalFollows = (live.metricsStore.get('tiktok.follows') ?? 0) + 1;
    live.metricsStore.set('tiktok.follows', totalFollows);
    // A test viewer is new each time.
    const isTestViewer = uniqueId.startsWith('test:');
    const follower = isTestViewer ? '' : followerKey(platform, { userId, uniqueId });
    const followSeenStream = live.followSeenThisStream.has(follower);
    if (follower) live.followSeenThisStream.add(follower);
    if (!followSeenStream) live.followNewCount.stream++;
    guard(log, 'live', () => services.overlayPush.relayNotify());

    // Fixed before any wait: a later follow must not change what this one counts as.
    const followNewStream = live.followNewCount.stream;
    let followSeenEver = followSeenStream;
    const counts = () => ({
      totalFollows,
      followSeenStream,
      followSeenEver,
      followNewStream,
      followNewEver: live.followNewCount.ever,
    });

    function run() {
      const data = appTriggerData('follow', event, 1, counts());
      const matched = runRules(services, username, 'follow', data, `follow ${uniqueId}`);
      guard(log, 'effects', () => services.screenEffects.fireLiveEffects(username, 'follow', event, data, 1));
      guard(log, 'mc', () =>
        services.gameTexts.showEventChat(username, 'follow', viewerName(event), undefined, platform),
      );
      celebrateInGame(services, username, matched, event);
    }

    const viewer = viewerPayload(event);
    // The site also records the follow, so it is asked even when no rule needs the answer.
    const answer = isTestViewer || !viewer.viewerId ? null : followedBefore(viewer);
    const runsAtOnce = answer !== null && !followEverInUse(username);
    if (runsAtOnce) run();
    if (answer && (await answer)) followSeenEver = true;
    if (!followSeenEver) live.followNewCount.ever++;
    if (!runsAtOnce) run();
    guard(log, 'overlay-relay', () => services.viewerRelay.relayLiveFollow(event, counts()));
  };
}
