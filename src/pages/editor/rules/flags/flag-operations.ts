import type { WebFlag } from '../../../../rules/editor/rules.ts';
import { createNewestWrite } from '../../saving/newest-write.ts';
import { type Answer, ask, failureText, orderProblem, tell } from '../../saving/request.ts';
import { appConfirm, pcToast, TX } from '../../ui/index.ts';
import { flagList, loadFlags } from './flag-list.ts';

/** What the window of flags does. All but the order is shown once the server has taken it. */

type FlagFields = Pick<WebFlag, 'name' | 'color'>;

/** Each answers whether it was done; a failure has been told by then. */
export async function addFlag({ name, color }: FlagFields): Promise<boolean> {
  const answer = await ask<{ flag?: WebFlag }>('POST', '/api/web/flags', { body: { name: name.trim(), color } });
  const flag = answer.ok && answer.data.flag;
  if (!flag) await tellFailure(answer, 'フラグを追加できませんでした');
  else if (flagList.value.value) flagList.set([...shown(), flag]);
  else await loadFlags();
  return Boolean(flag);
}

export async function saveEditFlag(id: number, { name, color }: FlagFields): Promise<boolean> {
  const fields = { name: name.trim(), color };
  const answer = await tell('POST', `/api/web/flags/${id}`, { body: fields });
  if (answer.ok) flagList.set(shown().map((flag) => (flag.id === id ? { ...flag, ...fields } : flag)));
  else await tellFailure(answer, 'フラグを保存できませんでした');
  return answer.ok;
}

export async function doDeleteFlag({ id, name }: WebFlag): Promise<void> {
  const isSure = await appConfirm(
    TX(
      `フラグ「{x}」を削除しますか？
このフラグを設定したアクションは「未分類」に戻ります（アクション自体は削除されません）。`,
      { x: name },
    ),
    { okLabel: '削除する', danger: true },
  );
  if (!isSure) return;
  const answer = await tell('DELETE', `/api/web/flags/${id}`);
  if (answer.ok) flagList.set(shown().filter((flag) => flag.id !== id));
  else await tellFailure(answer, 'フラグを削除できませんでした');
}

/** It may have been done although the answer got lost: the flags are read anew. */
async function tellFailure(answer: Answer<unknown>, text: string) {
  pcToast(failureText(answer, text));
  await loadFlags();
}

/** There is one list for all sets. */
const ONE_LIST = 0;

const saveOrder = createNewestWrite((_list, ids: readonly number[]) =>
  tell('POST', '/api/web/flags/reorder', { body: { ids } }),
);

/** The new order stays on the page, also when it couldn't be saved. */
export async function arrangeFlags(flags: readonly WebFlag[]): Promise<void> {
  flagList.set(flags);
  const ids = flags.map(({ id }) => id);
  const answer = await saveOrder(ONE_LIST, ids);
  if (!answer || answer.ok) return;
  pcToast(`フラグの並べ替えを保存できませんでした（${orderProblem(answer)}）`);
}

function shown(): readonly WebFlag[] {
  return flagList.value.value ?? [];
}
