import { refuseLocked } from './opened-rule.ts';
import type { PhoneGame } from './phone-game.ts';
import type { PhoneRule } from './rule-changes.ts';

/** No rule passes one that is locked: their order may matter to what that does besides. */
export function moveRule({ rules }: PhoneGame, shown: readonly PhoneRule[], from: number, to: number): void {
  const rule = shown[from];
  const passed = shown.slice(Math.min(from, to), Math.max(from, to) + 1);
  if (!rule || passed.some(refuseLocked)) return;
  const above = shown[to < from ? to : to + 1]?.key ?? null;
  rules.change({ is: 'moved', key: rule.key, above });
}
