import { signal } from '@preact/signals';
import { textOf } from '../../../rules/text.ts';
import { sendCommand } from '../../editor/frame/server-events.ts';
import { appConfirm } from '../../editor/ui/index.ts';
import type { AccountRule } from './accounts.ts';

/** What is done with an account's rules from their cards. The server's next push shows what came of it. */

const SECONDS = 3;

const left = signal<Readonly<Record<number, number>>>({});
const timers = new Map<number, ReturnType<typeof setInterval>>();

/** How many seconds there are until a rule runs. 0: it isn't going to. */
export function secondsLeft(id: number): number {
  return left.value[id] ?? 0;
}

function setLeft(id: number, seconds: number) {
  left.value = { ...left.value, [id]: seconds };
  if (seconds > 0) return;
  clearInterval(timers.get(id));
  timers.delete(id);
}

/** A second press calls the run off. */
export function toggleRun(username: string, { id }: AccountRule): void {
  if (timers.has(id)) {
    setLeft(id, 0);
    return;
  }
  setLeft(id, SECONDS);
  const tick = () => {
    setLeft(id, secondsLeft(id) - 1);
    if (!timers.has(id)) sendCommand('manualExecute', { username, actionId: id });
  };
  timers.set(id, setInterval(tick, 1000));
}

export function copyRule(username: string, { id: _, ...rule }: AccountRule): void {
  sendCommand('saveAction', { username, action: { ...rule, name: `${textOf(rule.name ?? '')}（コピー）` } });
}

export async function deleteRule(username: string, { id }: AccountRule): Promise<void> {
  const isSure = await appConfirm('このアクションを削除しますか？', { okLabel: '削除する', danger: true });
  if (isSure) sendCommand('deleteActionById', { username, actionId: id });
}

export function arrangeRules(username: string, rules: readonly AccountRule[]): void {
  sendCommand('reorderActions', { username, orderedIds: rules.map(({ id }) => id) });
}
