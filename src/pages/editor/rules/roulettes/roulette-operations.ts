import type { WebRoulette } from '../../../../rules/editor/rules.ts';
import { createNewestWrite } from '../../saving/newest-write.ts';
import { ask, failureText, orderProblem, tell } from '../../saving/request.ts';
import { appConfirm, pcToast, TX } from '../../ui/index.ts';
import { changeRoulettes, giftIn, loadRoulettes, rouletteList } from './roulette-list.ts';
import { forgetEditing } from './tag-editing.ts';

/** What the window of roulettes and the menus on the rules' cards do. All of it is about the set whose list is there. */

/** Null when it couldn't be made: the streamer has been told. */
export async function addRoulette({
  name,
  color,
}: Pick<WebRoulette, 'name' | 'color'>): Promise<Pick<WebRoulette, 'id'> | null> {
  const body = { setId: shownSet(), name: name.trim(), color };
  if (!body.name) {
    pcToast('タグ名を入力してください');
    return null;
  }
  const answer = await ask<{ roulette?: WebRoulette }>('POST', '/api/web/roulettes', { body });
  const made = answer.ok && answer.data.roulette;
  if (!made) {
    pcToast(failureText(answer, 'ルーレットタグを追加できませんでした'));
    return null;
  }
  // The server decides where in the list the new one stands.
  await loadRoulettes();
  return made;
}

const saveOrder = createNewestWrite((setId, ids: readonly number[]) =>
  tell('POST', '/api/web/roulettes/reorder', { body: { setId, ids } }),
);

/** The new order stays on the page, also when it couldn't be saved. */
export async function arrangeRoulettes(arranged: readonly WebRoulette[]): Promise<void> {
  const setId = shownSet();
  changeRoulettes(setId, () => arranged);
  const ids = arranged.map(({ id }) => id);
  const answer = await saveOrder(setId, ids);
  if (!answer || answer.ok) return;
  pcToast(`ルーレットの並べ替えを保存できませんでした（${orderProblem(answer)}）`);
}

export async function doDeleteRoulette({ id, name }: WebRoulette): Promise<void> {
  const setId = shownSet();
  const isSure = await appConfirm(
    TX(
      `ルーレットタグ「{x}」を削除しますか？
このタグを使うルーレットアクションは回す対象が無くなります（アクション自体は残ります）。`,
      { x: name },
    ),
    { okLabel: '削除する', danger: true },
  );
  if (!isSure) return;
  const answer = await tell('DELETE', `/api/web/roulettes/${id}?setId=${setId}`);
  if (!answer.ok) {
    pcToast(failureText(answer, 'ルーレットタグを削除できませんでした'));
    // It may be gone all the same: only the answer got lost, or another device was quicker.
    await loadRoulettes();
    return;
  }
  forgetEditing(id);
  changeRoulettes(setId, (all) => all.filter((one) => one.id !== id));
}

interface GiftWish {
  id: number;
  setId: number;
  giftName: string;
  on: boolean;
}

/** One after another for each gift of a roulette. */
const saveGift = createNewestWrite((_place: string, { id, ...body }: GiftWish) =>
  tell('POST', `/api/web/roulettes/${id}/gift`, { body }),
);

/** Puts a gift into a roulette, or takes it out: for all rules of this gift. At once on the page. */
export async function onGiftTagToggle(roulette: WebRoulette, gift: string, on: boolean): Promise<void> {
  const setId = shownSet();
  const giftName = giftIn(roulette, gift) ?? gift;
  const show = (isIn: boolean) =>
    changeRoulettes(setId, (all) =>
      all.map((one) => {
        if (one.id !== roulette.id) return one;
        const others = one.gifts.filter((name) => name !== giftName);
        return { ...one, gifts: isIn ? [...others, giftName] : others };
      }),
    );
  show(on);
  const answer = await saveGift(`${roulette.id} ${giftName}`, { id: roulette.id, setId, giftName, on });
  if (!answer || answer.ok) return;
  show(!on);
  pcToast('ルーレットの保存に失敗しました。通信を確認してもう一度お試しください');
  // It may have been done although the answer got lost.
  await loadRoulettes();
}

/** Its roulettes are on the page, or there would be nothing to press. */
function shownSet(): number {
  return Number(rouletteList.owner.value);
}
