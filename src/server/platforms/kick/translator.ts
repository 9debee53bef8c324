import { cutText, textOf } from '../../../rules/text.ts';
import { errorText } from '../../lib/guard.ts';
import type { ReaderCallbacks } from '../live-reader.ts';
import { type CommonEvent, toCommonEvent } from './messages.ts';

const SEEN_MAX = 4000;
const SHOWN_PAYLOAD = 400;

/** Hands over what Kick tells, each event once. What isn't known yet the log tells, also once, so that we can learn it. */
export function createTranslator(onLog: (line: string) => void, { onEvent }: Pick<ReaderCallbacks, 'onEvent'>) {
  /** By id, until when it means the same event. */
  const seen = new Map<string, number>();
  const told = new Set<string>();

  function isNew({ dedupId, dedupMs = Number.POSITIVE_INFINITY }: CommonEvent): boolean {
    if (!dedupId) return true;
    const now = Date.now();
    if (now < (seen.get(dedupId) ?? 0)) return false;
    // It goes to the end, for the first is forgotten first.
    seen.delete(dedupId);
    seen.set(dedupId, now + dedupMs);
    if (seen.size > SEEN_MAX) seen.delete(seen.keys().next().value as string);
    return true;
  }

  function tellOnce(subject: string, line: () => string) {
    if (told.has(subject)) return;
    told.add(subject);
    onLog(line());
  }

  return function translate(name: string, payload: unknown): void {
    const isSubscription = /subscri/i.test(name);
    if (isSubscription) {
      const shown = () => cutText(textOf(JSON.stringify(payload)), SHOWN_PAYLOAD);
      tellOnce(`payload ${name}`, () => `[kick] ★初めての種類 ${name} の中身: ${shown()}`);
    }
    const common = toCommonEvent(name, payload);
    if (!common && isSubscription) {
      tellOnce(
        `lost ${name}`,
        () =>
          `[kick] ★${name} から「誰が・何個」を取り出せませんでした（上の中身を見て lib/kick-reader-pusher を直してください）`,
      );
    }
    if (!common || !isNew(common)) return;
    const { event } = common;
    if (event.kind === 'gift' && !event.giftImg) {
      const { giftName, giftId, giftDiamond } = event;
      tellOnce(
        `gift ${giftName}`,
        () =>
          `[kick] ★名簿に無いギフトが来ました：${giftName}（${giftId || '?'}・${giftDiamond}コイン）。絵は出ませんが演出は動きます。lib/kick-gift-catalog に足してください。`,
      );
    }
    try {
      onEvent(event);
    } catch (error) {
      onLog(`[kick] 受け手で例外: ${errorText(error)}`);
    }
  };
}
