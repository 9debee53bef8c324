import { type CounterKeeper, isSureToReset, showCounters } from '../../live/counters/index.ts';
import { appAlert, pcToast } from '../../ui/index.ts';
import { order, whyNot } from './order.ts';

type Numbers = Record<'win' | 'goal', number>;

/** The numbers only when the site has changed them itself: the program's own are told by the program. */
interface Corrected {
  /** As the stream shows them. */
  shown?: Partial<Numbers>;
  /** As they are stored: the goal is what was added to that of the looks. */
  counters?: Numbers;
  /** The program is live, and too old to follow. */
  appStale?: boolean;
}

const NOT_RESET = '0に戻せませんでした';
const TOO_OLD = 'PCアプリが配信中で、そのアプリが古いため画面の数字は戻りません。アプリを最新版に更新してください';

let newest = 0;
let newestShown = 0;

/** Of two quick presses, the first may be answered last. */
async function correct(how: 'adjust' | 'reset', body: object) {
  newest += 1;
  const mine = newest;
  const answer = await order<Corrected>(`/api/web/counters/${how}`, body);
  const { shown, counters } = answer.ok ? answer.data : {};
  const numbers = shown ?? (counters && { win: counters.win });
  if (numbers && mine > newestShown) {
    newestShown = mine;
    showCounters(numbers);
  }
  return answer;
}

const resetLive = (kind: string) => order('/api/web/live-metrics/reset', { kind });

export const SITE_COUNTERS: CounterKeeper = {
  async adjust(kind, delta) {
    const answer = await correct('adjust', { kind, delta });
    return answer.ok ? '' : whyNot(answer, '数値を変えられませんでした');
  },
  questions: {
    uptime: '配信時間を0に戻します。取り消せません。よろしいですか？',
    tiktok:
      'TikTokデータ（いいね・コイン・フォロー。ほかのサイトの分も）を0に戻します。取り消せません。よろしいですか？',
    win: 'Winを0に戻します。取り消せません。よろしいですか？',
    goal: 'ゴールを0に戻します。取り消せません。よろしいですか？',
  },
  async reset(kind) {
    const isCounter = kind === 'win' || kind === 'goal';
    return isReset(await (isCounter ? correct('reset', { kind }) : resetLive(kind)));
  },

  async resetAll() {
    const question = '配信時間・TikTokデータ・Win・ゴールを全て0に戻します。取り消せません。よろしいですか？';
    if (!(await isSureToReset(question, '全部0に戻す'))) return;
    const corrected = await correct('reset', { kind: 'all' });
    const { ok: isLiveReset } = await resetLive('all');
    if (!(await isReset(corrected))) return;
    pcToast(
      isLiveReset ? '全部0に戻しました' : 'Win・ゴールを0に戻しました（配信時間とTikTokデータは配信中だけ戻せます）',
    );
  },
};

/** If not, that has been told. */
async function isReset(answer: Awaited<ReturnType<typeof correct>>): Promise<boolean> {
  if (answer.ok && !answer.data.appStale) return true;
  await appAlert(answer.ok ? TOO_OLD : whyNot(answer, NOT_RESET));
  return false;
}
