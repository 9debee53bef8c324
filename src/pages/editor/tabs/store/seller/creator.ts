/** The terms, and where the money goes. */

import { signal } from '@preact/signals';
import type { Balance, Residence } from '../../../../../rules/editor/store-records.ts';
import { shaped } from '../../../../../rules/shape.ts';
import { plainLetters, withCommas } from '../../../../../rules/text.ts';
import { hasNoAnswer, reasonOf } from '../../../saving/request.ts';
import { pcToast } from '../../../ui/index.ts';
import { askStore } from '../request.ts';
import { CREATOR } from '../shapes.ts';
import { changeMine, mine, mineState, readMine } from '../store-list.ts';
import { complain, enter, running, say } from './form.ts';

export const agrees = signal(false);
export const residence = signal<Residence>('jp');
export const paypal = signal('');
export const isPayeeOpen = signal(false);

/** Where the site takes none from abroad, everybody lives in Japan. */
export function residenceNow(): Residence {
  return mine.value?.creator?.abroad ? residence.value : 'jp';
}

const payee = () => {
  const lives = residenceNow();
  return { residence: lives, paypalEmail: lives === 'abroad' ? plainLetters(paypal.peek()) : '' };
};

type Said = Readonly<{ creator?: unknown; sent?: number; later?: boolean }>;

/** Shows what became of the creator. Gives the answer, or null while another such request runs. */
async function askAs(what: 'agree' | 'payee' | 'payout', body: object) {
  if (running.peek()) return null;
  running.value = what;
  try {
    const answer = await askStore<Said>('POST', what, { body });
    if (answer.ok && answer.data.creator) changeMine({ creator: shaped(CREATOR, answer.data.creator) });
    // It may have been paid all the same, or by an earlier press. Until the site has said so there is no second one.
    if (what === 'payout' && !answer.ok) await readMine();
    return answer;
  } finally {
    running.value = null;
  }
}

export async function agree(): Promise<void> {
  if (running.peek()) return;
  if (!agrees.peek()) return complain('クリエイター規約に同意の印を付けてください');
  say(null);
  const answer = await askAs('agree', { ...payee(), agree: true });
  if (!answer) return;
  if (!answer.ok) return complain(reasonOf(answer));
  changeMine({ canSell: true });
  enter({ terms: true });
  pcToast('クリエイター規約に同意しました。作品をアップロードできます');
}

export function openPayee(): void {
  const { residence: lives, paypalEmail = '' } = mine.peek()?.creator ?? {};
  residence.value = lives === 'abroad' ? 'abroad' : 'jp';
  paypal.value = paypalEmail;
  isPayeeOpen.value = true;
}

export async function changePayee(): Promise<void> {
  const answer = await askAs('payee', payee());
  if (!answer) return;
  if (!answer.ok) return pcToast(`変えられませんでした：${reasonOf(answer)}`);
  isPayeeOpen.value = false;
  pcToast('受け取り先を変えました');
}

export async function requestPayout(): Promise<void> {
  const before = mine.peek()?.creator?.balance;
  const answer = await askAs('payout', {});
  if (!answer) return;
  const said = answer.ok ? answer.data : hasNoAnswer(answer.status) && paidSince(before);
  // The site may still be at it.
  const isUnclear = said === null || (!said && answer.status === 0);
  if (isUnclear) return pcToast('振り込みを受け付けたか確かめられませんでした。通信を確かめてください');
  if (!said) return pcToast(`振り込めませんでした：${reasonOf(answer)}`);
  const { sent = 0, later } = said;
  const amount = `¥${withCommas(sent)}`;
  pcToast(later ? `${amount} の振り込みを受け付けました。届くまで少しお待ちください` : `${amount} を振り込みました`);
}

/** What the newest balance tells of a payout whose answer got lost. False when there was none, null when nobody knows. */
function paidSince(before: Balance | null | undefined): Pick<Said, 'sent' | 'later'> | false | null {
  const now = mine.peek()?.creator?.balance;
  if (mineState.peek().is !== 'there' || !before || !now) return null;
  // A payout takes all that was ready.
  return now.ready < before.ready && { sent: before.get, later: now.sending > before.sending };
}
