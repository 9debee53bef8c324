import type { ActionSet } from '../../../rules/records.ts';
import { askToDo, sendCommand } from '../../editor/frame/server-events.ts';
import { appConfirm } from '../../editor/ui/index.ts';
import { sendToSave } from '../page/send.ts';
import { goToNewSet, showNewName } from '../page/streamer-data.ts';

/** What is done with sets. The server's next push shows what came of it. */

export async function createEmptySet(): Promise<void> {
  await createSetNamed('新しいセット');
}

/** False when the server refused. */
export async function createSetNamed(name: string): Promise<boolean> {
  const id: unknown = await askToDo('createSet', { name });
  if (typeof id !== 'number') return false;
  goToNewSet(id);
  return true;
}

/** False when it can't be sent, which the streamer has been told by then. */
export function renameSet({ id, name }: ActionSet, typed: string): boolean {
  const newName = typed.trim();
  if (!newName || newName === name) return true;
  const isSent = sendToSave('renameSet', { setId: id, name: newName });
  if (isSent) showNewName(id, newName);
  return isSent;
}

export async function deleteSet({ id, name }: ActionSet): Promise<void> {
  const isSure = await appConfirm(
    `「${name}」を削除しますか？
このセットのアクションに加え、サーバーデータ（ワールドの建築・進行状況を含む）も完全に削除されます。
元に戻せません。`,
    { okLabel: '削除する', danger: true },
  );
  if (isSure) sendCommand('deleteSet', { setId: id });
}
