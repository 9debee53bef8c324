import { matchActions, type TriggerData } from '../../rules/matching/trigger-match.ts';
import type { Services } from '../services.ts';

/**
 * Says why a gift set nothing off: the live's set was deleted, or all rules that name the gift are switched off. The
 * latter may be wanted, and is only in the session log, once in a live.
 */
export function noteMissed(
  { db, emitters, live, log }: Pick<Services, 'db' | 'emitters' | 'live' | 'log'>,
  username: string,
  setId: number | null | undefined,
  gift: TriggerData,
): void {
  const { giftName = '' } = gift;
  if (!setId) return;
  if (!db.getActionSetById(setId)) {
    emitters.emitLog(`⚠️ ${giftName}: 対象セットがありません`, username);
    return;
  }
  if (live.switchedOffTold.has(giftName)) return;
  const naming = matchActions(db.getActionsForSet(setId), 'gift', gift).filter(
    ({ triggerData }) => triggerData.giftMode !== 'coin',
  );
  if (naming.length === 0 || naming.some(({ enabled }) => enabled)) return;
  live.switchedOffTold.add(giftName);
  const names = naming.map(({ name }) => `「${name || '(名前なし)'}」`).join('');
  log.log('trigger', `gift「${giftName}」: ${names}はオフです`);
}
