import { matchActions, type TriggerData } from '../../rules/matching/trigger-match.ts';
import type { Services } from '../services.ts';

/** Says in the session log, once in a live, that all rules that name a gift are switched off. */
export function noteSwitchedOff(
  { db, live, log }: Pick<Services, 'db' | 'live' | 'log'>,
  setId: number | null | undefined,
  gift: TriggerData,
): void {
  const { giftName = '' } = gift;
  if (!setId || live.switchedOffTold.has(giftName)) return;
  const naming = matchActions(db.getActionsForSet(setId), 'gift', gift).filter(
    ({ triggerData }) => triggerData.giftMode !== 'coin',
  );
  if (naming.length === 0 || naming.some(({ enabled }) => enabled)) return;
  live.switchedOffTold.add(giftName);
  const names = naming.map(({ name }) => `「${name || '(名前なし)'}」`).join('');
  log.log('trigger', `gift「${giftName}」: ${names}はオフです`);
}
