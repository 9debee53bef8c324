import type { WebAction } from '../../../../rules/editor/rules.ts';
import { createNewestWrite } from '../../saving/newest-write.ts';
import { orderProblem, tell } from '../../saving/request.ts';
import { appConfirm, pcToast } from '../../ui/index.ts';
import { knownGifts } from '../gifts/index.ts';
import { acSorted, type PriceOrder, sameOrder } from './order.ts';
import { actions, actionsSetId, changeActions, loadActions } from './rules.ts';

/** In which order the rules stand, which the stream's gift list follows. */

const saveOrder = createNewestWrite(async (setId, ids: readonly number[]) => ({
  ids,
  answer: await tell('POST', '/api/web/actions/reorder', { body: { setId, ids } }),
}));

let ordersUnderWay = 0;
/** Until they have arrived, rules that are read stand in their former order. */
export const isOrderUnderWay = () => ordersUnderWay > 0;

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
  ordersUnderWay += 1;
  const saved = await saveOrder(setId, shownIds());
  ordersUnderWay -= 1;
  if (!saved) return;
  const { ids, answer } = saved;
  if (answer.ok) {
    // Rules that were read meanwhile stand in their former order.
    if (actionsSetId.value === setId && String(shownIds()) !== String(ids)) await loadActions();
    return;
  }
  pcToast(`並べ替えを保存できませんでした（${orderProblem(answer)}）`);
}

function shownIds(): number[] {
  return actions.value?.map(({ id }) => id) ?? [];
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
