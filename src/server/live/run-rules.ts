import type { FlatEvent } from '../../rules/live/flat-event.ts';
import {
  type EventKind,
  type LiveCounts,
  type TriggerData,
  type TriggerType,
  toTriggerData,
} from '../../rules/matching/trigger-match.ts';
import type { Action } from '../../rules/records.ts';
import { reachesMinecraft } from '../../rules/steps.ts';
import { guard } from '../lib/guard.ts';
import type { Services } from '../services.ts';
import { viewerName } from './viewer.ts';

/** What the handlers of all live events have in common: from the event to its rules, and their names in the game. */

/** How the streamer's log calls a trigger. */
const KIND: Readonly<Record<Exclude<TriggerType, 'custom'>, string>> = {
  gift: 'ギフト',
  like: 'いいね',
  follow: 'フォロー',
  subscribe: 'サブスク',
  chat: 'コメント',
};

/** The event as rules see it. `count`: the gifts, likes, follows or subscriptions that it stands for. */
export function appTriggerData(kind: EventKind, event: FlatEvent, count: number, counts: LiveCounts = {}): TriggerData {
  const data = toTriggerData(
    {
      kind,
      platform: event.platform,
      who: { nickname: event.nickname, handle: event.uniqueId },
      count,
      giftName: event.giftName,
      giftId: event.giftId,
      giftDiamond: event.diamondCount,
      text: event.comment,
    },
    counts,
  );
  data.viewerIcon = event.profilePictureUrl || '';
  if (kind === 'gift') data.giftIcon = event.giftPictureUrl || '';
  if (event.__qvrTest) data.test = true;
  return data;
}

/**
 * Runs the rules that answer an event and gives them back. `what` begins the line about it in the log, where the many
 * events that no rule answers are left out.
 */
export function runRules(
  services: Pick<Services, 'execute' | 'log'>,
  username: string,
  trigger: keyof typeof KIND,
  data: TriggerData,
  what: string,
): readonly Action[] {
  let matched: readonly Action[] | undefined;
  const log = failureLog(services, trigger);
  guard(log, 'trigger', () => {
    matched = services.execute.getMatchingActions(username, trigger, data);
    services.log[matched.length > 0 ? 'log' : 'debug']('trigger', `${what} → マッチ${matched.length}件`);
  });
  guard(log, 'trigger', () => services.execute.executeActionsForTrigger(username, trigger, data, null, matched));
  return matched ?? [];
}

/** For the guard around what makes an event worth its money: the line says which event lost its rules. */
export function failureLog(
  { log }: Pick<Services, 'log'>,
  trigger: keyof typeof KIND,
): Pick<Services['log'], 'debug' | 'warn'> {
  return {
    debug: log.debug,
    warn: (category, message) => log.warn(category, `${KIND[trigger]}の処理に失敗: ${message}`),
  };
}

/**
 * Shows in the game who set off what, and a firework: one of each for an event, by the first rule that wants it. Rules
 * for other devices show nothing there.
 */
export function celebrateInGame(
  services: Pick<Services, 'gameTexts' | 'log'>,
  username: string,
  matched: readonly Action[],
  event: FlatEvent,
  titleOf = (action: Action) => action.name,
): void {
  const inGame = matched.filter(reachesMinecraft);
  const titled = inGame.find(({ showName }) => showName);
  if (titled) {
    guard(services.log, 'mc', () => services.gameTexts.showTitle(username, titleOf(titled), viewerName(event)));
  }
  if (inGame.some(({ showFirework }) => showFirework)) {
    guard(services.log, 'mc', () => services.gameTexts.showFirework(username));
  }
}
