import { type ReadonlySignal, signal } from '@preact/signals';
import type { PhoneGame } from './phone-game.ts';
import type { PhoneRule } from './rule-changes.ts';
import { tellNews } from './screen-news.ts';

/** The rule whose sheet is open. Without a key it is a new one. `sound`: only its sound is chosen. */
export type OpenedRule = Readonly<{ key: string | null; sound?: true }>;

const opened = signal<OpenedRule | null>(null);
export const openedRule: ReadonlySignal<OpenedRule | null> = opened;

/** A rule that does more than its form can show stays closed, and says why. */
export function openRule({ rules }: PhoneGame, key: string | null): void {
  const rule = rules.list.peek()?.find((one) => one.key === key);
  if (key === null || (rule && !refuseLocked(rule))) opened.value = { key };
}

export function openSound(key: string): void {
  opened.value = { key, sound: true };
}

export function closeRule(): void {
  opened.value = null;
}

/** True: it is locked, and the streamer has been told. Its switch works all the same. */
export function refuseLocked({ _ro }: PhoneRule): boolean {
  if (!_ro) return false;
  tellNews({ is: 'refused', message: 'この行は待機や別の送り先などを含むので、パソコンのゲームタブで直してください' });
  return true;
}
