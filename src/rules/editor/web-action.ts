import type { Steps } from '../records.ts';
import { textOf } from '../text.ts';
import { asList, asRecord, numberOr } from '../values.ts';
import type { WebAction, WebSound } from './rules.ts';

/**
 * A rule as lists show it, whoever holds it: the database and the member site name some of its fields differently, and
 * old rules lack some. Fields that only a newer site knows stay.
 */
export function webActionOf(rule: Readonly<Record<string, unknown>>): WebAction {
  const { actionImage, audio, steps, enabled, ...rest } = rule;
  const name = textOf(rule.name ?? '');
  const trigger = { triggerType: textOf(rule.triggerType || 'gift'), triggerData: asRecord(rule.triggerData) };
  return {
    ...rest,
    ...trigger,
    id: rule.id as number,
    name,
    description: textOf(rule.description ?? ''),
    gift_name: textOf(rule.gift_name ?? (giftOf(trigger) || name)),
    image: textOf(rule.image ?? actionImage ?? '') || null,
    sound: soundOf(rule.sound ?? audio),
    repeatCount: numberOr(rule.repeatCount, 1) || 1,
    delayMs: numberOr(rule.delayMs, 0),
    intervalMs: numberOr(rule.intervalMs, 0),
    enabled: enabled === undefined || enabled ? 1 : 0,
    listHidden: rule.listHidden === true,
    flagId: numberOr(rule.flagId, null),
    device: textOf(rule.device || 'minecraft'),
    showName: rule.showName !== false,
    showFirework: rule.showFirework !== false,
    ...(Array.isArray(steps) && { steps: steps as Steps }),
    commands: asList(rule.commands).map((command) => textOf(command ?? '')),
  };
}

/** The name of the one gift that a rule is about. Empty for all other rules. */
export function giftOf({ triggerType, triggerData }: Pick<WebAction, 'triggerType' | 'triggerData'>): string {
  const { giftMode, giftName } = triggerData;
  return triggerType === 'gift' && giftMode !== 'coin' && typeof giftName === 'string' ? giftName : '';
}

function soundOf(sound: unknown): WebSound | null {
  const { url, file, name, volume, ...rest } = asRecord(sound);
  const address = url || file;
  return address ? { ...rest, url: textOf(address), name: textOf(name ?? ''), volume: numberOr(volume, 100) } : null;
}
