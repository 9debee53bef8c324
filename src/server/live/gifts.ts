import type { FlatEvent } from '../../rules/live/flat-event.ts';
import { giftSponsorshipJson } from '../../rules/live/gift-gallery.ts';
import { comboFinalCount } from '../../rules/matching/trigger-match.ts';
import { numberOr } from '../../rules/values.ts';
import { guard } from '../lib/guard.ts';
import type { Services } from '../services.ts';
import { createAftermath } from './aftermath.ts';
import { noteMissed } from './missed.ts';
import { appTriggerData, celebrateInGame, runRules } from './run-rules.ts';
import { createStreakCounts } from './streak-counts.ts';
import { viewerKey, viewerName, viewerPayload } from './viewer.ts';

/** The one entry for a gift from any platform. Every gift of a streak counts once, whatever order its events take. */
export interface Gifts {
  /** `setId`: the set that the gift's connection was made for. It counts only while there is no primary connection. */
  handleGiftEvent(username: string, setId: number | null, event: FlatEvent): void;
}

/** The gifts of one event that were not counted before. */
interface NewGifts {
  count: number;
  /** Of the whole streak so far; of a single gift, the same as `count`. */
  total: number;
  /** For the streamer's log and the session log. */
  shown: string;
  what: string;
}

export function createGifts(
  services: Pick<
    Services,
    | 'coins'
    | 'connections'
    | 'db'
    | 'emitters'
    | 'execute'
    | 'feed'
    | 'gameTexts'
    | 'giftCatalog'
    | 'live'
    | 'log'
    | 'overlayPush'
    | 'relay'
    | 'screenEffects'
    | 'ttsApp'
  >,
): Gifts {
  const streaks = createStreakCounts(services);
  const afterwards = createAftermath();

  function countProgress(event: FlatEvent): NewGifts | null {
    const { giftName = '' } = event;
    const count = streaks.countProgress(event);
    if (count === null) return null;
    const total = numberOr(event.repeatCount, 0);
    return {
      count,
      total,
      shown: `${giftName} × ${total}（+${count}）（${senderInLog(event)}）`,
      what: `gift「${giftName}」+${count}（連投中 計${total}）`,
    };
  }

  function countFinal(event: FlatEvent): NewGifts | null {
    const { giftName = '', amountNote } = event;
    const total = comboFinalCount(event.repeatCount);
    let count: number | null = total;
    let isRest = false;
    // Only a streak's own end may close it: a single gift can come with the same key.
    if (isStreak(event)) {
      const end = streaks.countEnd(event);
      ({ count, isRest } = end);
      if (end.looksDoubled) warnOfDouble(event, total);
    }
    if (count === null) return null;
    const sender = senderInLog(event);
    return {
      count,
      total,
      shown: isRest
        ? `${giftName} × ${total}（確定で残り+${count}）（${sender}）`
        : `${giftName} × ${count}（${amountNote ? `${sender}・${amountNote}` : sender}）`,
      what: `gift「${giftName}」×${count}`,
    };
  }

  function warnOfDouble({ giftName = '', groupId }: FlatEvent, total: number) {
    guard(services.log, 'gift', () =>
      services.emitters.emitLog(`⚠️ 連投の確定が二重に届いた疑い（${giftName} 総数=${total}）＝数えは従来どおり続行`),
    );
    services.log.log('gift', `combo-dup? name=${giftName} total=${total} group=${groupId}`);
  }

  /** What each gift counts for rules, coins and ranking. One that starts a multiplier doesn't get it itself. */
  function factorsOf(setId: number | null) {
    const factors = { action: 1, coin: 1, ranking: 1 };
    guard(services.log, 'multiplier', () => {
      const multiplier = services.coins.getGiftMultiplierState(setId);
      if (!multiplier) return;
      for (const target of ['action', 'coin', 'ranking'] as const) {
        if (multiplier.targets[target]) factors[target] = multiplier.factor;
      }
    });
    return factors;
  }

  function relayGiftReceived(event: FlatEvent, count: number) {
    guard(services.log, 'overlay-relay', () =>
      services.relay.relayEvent('gift:received', {
        giftName: event.giftName ?? '',
        giftId: event.giftId ?? '',
        imageUrl: event.giftPictureUrl || '',
        diamondCount: priceOf(event),
        count,
        scColorArgb: event.scColorArgb ?? 0,
        currency: event.currency ?? '',
        amountText: event.amountText ?? '',
        at: Date.now(),
        ...viewerPayload(event),
        nickname: viewerName(event),
        sponsorshipInfo: giftSponsorshipJson(event),
        ...(event.__qvrTest && { test: true }),
      }),
    );
  }

  /** What was paid for: rules and coins. Gives the rules that have answered, and the coins for the sender's ranking. */
  function runGifts(username: string, setId: number | null, event: FlatEvent, { count, total, shown, what }: NewGifts) {
    const { log } = services;
    guard(log, 'gift', () => services.feed.liveLog('🎁', event.platform, `ギフト: ${shown}`, username));
    const factors = factorsOf(setId);
    const coins = priceOf(event) * count;
    const data = appTriggerData('gift', event, count, { actFactor: factors.action });
    data.streakGoesOn = count < total;
    const matched = runRules(services, username, 'gift', data, what);
    guard(log, 'gift', () => services.coins.addCoinTotal(event, coins * factors.coin));
    // Right after the coins, for these compare the totals before and after this very gift.
    guard(log, 'gift', () => services.coins.checkCoinCumulative(username, setId, Boolean(event.__qvrTest)));
    guard(log, 'effects', () => services.screenEffects.fireLiveEffects(username, 'gift', event, data, count, true));
    return { data, matched, rankingCoins: coins * factors.ranking };
  }

  /** One line for a streak, with all of it, even when its end brings nothing new. */
  function showInGameChat(username: string, event: FlatEvent) {
    const { giftName = '', platform } = event;
    const count = comboFinalCount(event.repeatCount);
    const coins = priceOf(event) * count;
    guard(services.log, 'mc', () =>
      services.gameTexts.showGiftChat(username, viewerName(event), giftName, count, coins, platform),
    );
  }

  return {
    handleGiftEvent(username, setId, event) {
      const { db, giftCatalog, log, overlayPush } = services;
      const { giftName, giftId, giftType, repeatCount, repeatEnd, uniqueId, profilePictureUrl } = event;
      log.debug(
        'gift',
        `name=${giftName} id=${giftId} repeat=${repeatCount} type=${giftType} repeatEnd=${repeatEnd} uid=${uniqueId}`,
      );
      const goesOn = isStreak(event) && !repeatEnd;
      const gifts = goesOn ? countProgress(event) : countFinal(event);
      // The primary's rules run, so its multiplier and coin rules count too, whatever set this platform has.
      const primary = services.connections.connections.get(username);
      const run = gifts && runGifts(username, primary ? primary.setId : setId, event, gifts);

      // The rest can take 20 ms, for the disk or the overlays, and no command that was paid for may wait for it.
      afterwards(() => {
        guard(log, 'gift-merge', () => giftCatalog.learnUnknownGift(event));
        if (!goesOn) showInGameChat(username, event);
        if (!run) return;
        guard(log, 'gift', () =>
          db.addViewerGift(viewerKey(event), viewerName(event), profilePictureUrl, run.rankingCoins),
        );
        guard(log, 'live', () => overlayPush.relayNotify());
        guard(log, 'tts', () => services.ttsApp.onEvent('gift', { ...event, count: gifts.count }));
        relayGiftReceived(event, gifts.count);
        guard(log, 'live', () => services.feed.emitOverlayGift(event, gifts.count));
        celebrateInGame(services, username, run.matched, event, ({ name }) => `${name} ×${gifts.total}`);
        guard(log, 'gift', () => noteMissed(services, username, primary?.setId, run.data));
      });
    },
  };
}

function isStreak(event: FlatEvent): boolean {
  return event.giftType === 1;
}

function priceOf(event: FlatEvent): number {
  return numberOr(event.diamondCount, 0);
}

function senderInLog(event: FlatEvent): string {
  return viewerName(event) || '視聴者';
}
