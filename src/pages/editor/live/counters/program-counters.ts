import { boot } from '../../boot.ts';
import { askToDo } from '../../frame/server-events.ts';
import { appAlert, pcToast } from '../../ui/index.ts';
import type { CounterKeeper } from './counters.ts';
import { isSureToReset } from './question.ts';

/** In the order in which all of them go. */
const COMMANDS = { uptime: 'resetUptime', tiktok: 'resetTiktokData', win: 'resetWin', goal: 'resetGoal' } as const;

const NOT_RESET = '0に戻せませんでした';

export const PROGRAM: CounterKeeper = {
  adjust: (kind, delta) => whyNot('counterAdjust', '数値を変えられませんでした', { kind, delta }),
  questions: {
    uptime: '配信時間を 0 に戻します（接続中は今から数え直します）。よろしいですか？',
    tiktok:
      'TikTokデータ（いいね・コイン・フォロー。ほかのサイトの分も）を 0 に戻します。配信時間・ゴール・winは変わりません。よろしいですか？',
    win: 'win カウントを 0 に戻します。よろしいですか？',
    goal: '表示中セットのゴール（一時加算分）を 0 に戻します。よろしいですか？',
  },
  reset: (kind) => order(COMMANDS[kind]),
  async resetAll() {
    const question = '配信時間・TikTokデータ・win・ゴールを全てリセットします。よろしいですか？';
    if (!(await isSureToReset(question, '全リセット'))) return;
    for (const command of Object.values(COMMANDS)) {
      if (!(await order(command))) return;
    }
    pcToast('全部0に戻しました');
  },
};

/** Answers whether it was done; if not, that has been told. */
async function order(command: string): Promise<boolean> {
  const wrong = await whyNot(command, NOT_RESET);
  if (wrong) await appAlert(wrong);
  return !wrong;
}

/** Empty when it was done. */
async function whyNot(command: string, failure: string, more: object = {}): Promise<string> {
  const isDone = await askToDo(command, { ...more, username: boot.__WE_USERNAME });
  if (isDone) return '';
  return isDone === null ? `${failure}（通信エラー）` : failure;
}
