import type { WebAction } from '../../../rules/editor-records.ts';
import { knownGifts } from '../gifts/index.ts';
import { createNewestWrite } from '../saving/newest-write.ts';
import { ask } from '../saving/request.ts';
import { appConfirm, pcToast } from '../ui/index.ts';
import { acSorted, type PriceOrder, sameOrder } from './order.ts';
import { actions, actionsSetId, changeActions } from './rules.ts';

/** In which order the rules stand, which the stream's gift list follows. */

const saveOrder = createNewestWrite((setId, ids: readonly number[]) =>
  ask('POST', '/api/web/actions/reorder', { body: { setId, ids } }),
);

/** Stays on the page also when it couldn't be saved. */
export async function arrange(rules: readonly WebAction[]): Promise<void> {
  const setId = actionsSetId.value;
  if (setId === null) return;
  changeActions(setId, () => rules);
  await persistOrder(setId);
}

/** Saves the order that is on the page, if the page still has that set. */
export async function persistOrder(setId: number): Promise<void> {
  if (actionsSetId.value !== setId) return;
  const answer = await saveOrder(setId, actions.value?.map(({ id }) => id) ?? []);
  if (!answer || answer.ok) return;
  const why = answer.status ? '開き直すと元の順番に戻ります' : '通信エラー';
  pcToast(`並べ替えを保存できませんでした（${why}）`);
}

export const PRICE_ORDERS: Readonly<Record<PriceOrder, { label: string; title: string }>> = {
  cheap: { label: '安い順', title: 'いいね→コメント→フォロー→サブスク→ギフト（1コインから）' },
  high: { label: '高い順', title: 'ギフト（高い物から）→サブスク→フォロー→コメント→いいね' },
};

/** Null when the rules stand in an order of the streamer's own. */
export function priceOrderOf(rules: readonly WebAction[]): PriceOrder | null {
  if (rules.length < 2) return null;
  const isIn = (order: PriceOrder) => sameOrder(rules, acSorted(rules, order, knownGifts.value));
  return isIn('cheap') ? 'cheap' : isIn('high') ? 'high' : null;
}

export async function sortActions(order: PriceOrder): Promise<void> {
  const setId = actionsSetId.value;
  const sorted = () => acSorted(actions.value ?? [], order, knownGifts.value);
  if (sameOrder(actions.value ?? [], sorted())) return;
  const question = `アクションの並びを「${PRICE_ORDERS[order].label}」に変えますか？`;
  if (!(await appConfirm(question, { okLabel: '変える' }))) return;
  // Meanwhile the rules may have been read anew.
  if (actionsSetId.value === setId) await arrange(sorted());
}
