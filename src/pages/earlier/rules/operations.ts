import type { Action, ActionSound } from '../../../rules/records.ts';
import { sendCommand } from '../../editor/frame/server-events.ts';
import { toggleExec } from '../../editor/rules/rule-list/test-runs.ts';
import { addNotice, appConfirm } from '../../editor/ui/index.ts';
import { NOT_SENT } from '../page/send.ts';
import { streamerData } from '../page/streamer-data.ts';

/** What is done with rules from their cards. The server's next push shows what came of it. */

export function runRule({ id }: Action): void {
  toggleExec(id, (actionId) => send('manualExecute', { actionId }));
}

/** The copy stands right below its rule. */
export function copyRule({ id, ...rule }: Action): void {
  send('saveAction', { action: { ...rule, name: `${rule.name}（コピー）`, insertAfterId: id } });
}

export async function deleteRule({ id }: Action): Promise<void> {
  const isSure = await appConfirm('このアクションを削除しますか？', { okLabel: '削除する', danger: true });
  if (isSure) send('deleteActionById', { actionId: id });
}

export function flagRule(rule: Action, flagId: number | null): void {
  send('saveAction', { action: { ...rule, flagId } });
}

/** False when it can't be sent, which the streamer has been told by then. */
export function saveSound(rule: Action, audio: ActionSound | null): boolean {
  const isSent = send('saveAction', { action: { ...rule, audio } });
  const done = audio ? 'オーディオを設定しました' : 'オーディオを外しました';
  addNotice(isSent ? done : NOT_SENT, 5000);
  return isSent;
}

export function arrangeRules(rules: readonly Action[]): void {
  send('reorderActions', { orderedIds: rules.map(({ id }) => id) });
}

function send(command: string, payload: object): boolean {
  return sendCommand(command, { username: streamerData.value?.username, ...payload });
}
