import type { RankingMetric } from '../../../../../rules/overlay/overlay-payload.ts';
import { type Answer, ask, failureText } from '../../../saving/request.ts';
import { appAlert, appConfirm, pcToast } from '../../../ui/index.ts';

/** What the rankings count, and the sample viewers that a streamer can add to see them filled. */

const TEST_SEND = '/api/web/test-send';

export async function sendTest(kind: RankingMetric): Promise<void> {
  const answer = await ask<{ rankedBy?: string }>('POST', TEST_SEND, { body: { kind, target: 'ranking' } });
  if (!answer.ok) pcToast(failureText({ ...answer, message: '' }, 'テスト送信できませんでした'));
  else if (answer.data.rankedBy === 'live') {
    pcToast('配信中はランキングが本物のままです（テストの名前は視聴者に出しません）');
  }
}

/** Sets what a ranking counts to 0. `areSamplesGone`: the sample viewers have left it. */
type ResetCounts = (metric: RankingMetric, areSamplesGone: boolean) => Promise<Answer>;

let resetCounts: ResetCounts = (metric) => ask('POST', '/api/overlay/ranking/reset', { body: { metric } });

/** For the member site, which has its own way. */
export function registerResetCounts(reset: ResetCounts): void {
  resetCounts = reset;
}

/** `name`: of the ranking, for the question. */
export async function resetTotals(metric: RankingMetric, name: string): Promise<void> {
  const isSure = await appConfirm(`${name}の集計をリセットします。取り消せません。よろしいですか？`, {
    okLabel: 'リセットする',
    danger: true,
  });
  if (!isSure) return;
  const samples = await ask('POST', TEST_SEND, { body: { kind: metric, reset: true, target: 'ranking' } });
  const answer = await resetCounts(metric, samples.ok);
  if (answer.ok) pcToast('リセットしました');
  else await appAlert(failureText(answer, 'リセットに失敗しました'));
}
