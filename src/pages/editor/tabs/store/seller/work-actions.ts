/** What a creator does with a work that is in the store already. */
import { signal } from '@preact/signals';
import type { SellerWork } from '../../../../../rules/editor/store-records.ts';
import { reasonOf } from '../../../saving/request.ts';
import { appConfirm, pcToast } from '../../../ui/index.ts';
import { createBusyWorks } from '../busy.ts';
import { askStore } from '../request.ts';
import { mine, readMine, readStore } from '../store-list.ts';

const busy = createBusyWorks();
export const busyOwnWorks = busy.ids;

/** The work whose price is being changed. */
export const pricedWork = signal<number | null>(null);

interface Change {
  method: 'POST' | 'PUT';
  body: object;
  question?: string;
  okLabel?: string;
  done: string;
}

export async function changePrice({ id }: SellerWork, price: number): Promise<void> {
  const isDone = await change(id, 'price', { method: 'PUT', body: { price }, done: '値段を変えました' });
  // Another one's may be open by now.
  if (isDone && pricedWork.peek() === id) pricedWork.value = null;
}

export async function stopSelling({ id, title, plan }: SellerWork): Promise<void> {
  const monthly = plan === 'month' ? '（月額は払った月の終わりで止まります）' : '';
  await change(id, 'off', {
    method: 'POST',
    body: {},
    question: `「${title}」を止めますか？ ストアから外れ、新しく買えなくなります。もう持っている人はそのまま使えます${monthly}。`,
    okLabel: '止める',
    done: '止めました。「また出す」でもどせます',
  });
}

export async function sellAgain({ id }: SellerWork): Promise<void> {
  await change(id, 'on', { method: 'POST', body: {}, done: 'また出しました' });
}

export async function withdraw({ id, title }: SellerWork): Promise<void> {
  await change(id, 'remove', {
    method: 'POST',
    body: {},
    question: `「${title}」を取り下げますか？ アップロードしたファイルも消えます。`,
    okLabel: '取り下げる',
    done: '取り下げました',
  });
}

async function change(id: number, action: string, { method, body, question, okLabel = '', done }: Change) {
  const isHeld = () => busyOwnWorks.peek().has(id) || !mine.peek()?.works.some((work) => work.id === id);
  if (isHeld()) return false;
  if (question && !(await appConfirm(question, { danger: true, okLabel }))) return false;
  if (isHeld()) return false;
  let isDone = false;
  await busy.during(id, async () => {
    const answer = await askStore(method, `works/${id}/${action}`, { body });
    isDone = answer.ok;
    pcToast(answer.ok ? done : reasonOf(answer));
    if (isDone) void readStore();
    // Until then the work stands there as it was.
    await readMine();
  });
  return isDone;
}
