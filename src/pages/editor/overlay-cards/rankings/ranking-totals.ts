import type { RankingMetric } from '../../../../rules/overlay/overlay-payload.ts';
import { ask, failureText } from '../../saving/request.ts';
import { appAlert, appConfirm, pcToast } from '../../ui/index.ts';

/** What the rankings count, and the sample viewers that a streamer can add to see them filled. */

const TEST_SEND = '/api/web/test-send';

export async function sendTest(kind: RankingMetric): Promise<void> {
  const answer = await ask<{ rankedBy?: string }>('POST', TEST_SEND, { body: { kind, target: 'ranking' } });
  if (!answer.ok) pcToast(failureText({ ...answer, message: '' }, 'テスト送信できませんでした'));
  else if (answer.data.rankedBy === 'live') {
    pcToast('配信中はランキングが本物のままです（テストの名前は視聴者に出しません）');
  }
}

/** `name`: of the ranking, for the question. */
export async function resetTotals(metric: RankingMetric, name: string): Promise<void> {
  const isSure = await appConfirm(`${name}の集計をリセットします。取り消せません。よろしいですか？`, {
    okLabel: 'リセットする',
    danger: true,
  });
  if (!isSure) return;
  await ask('POST', TEST_SEND, { body: { kind: metric, reset: true, target: 'ranking' } });
  const answer = await ask('POST', '/api/overlay/ranking/reset', { body: { metric } });
  if (answer.ok) pcToast('リセットしました');
  else await appAlert(failureText(answer, 'リセットに失敗しました'));
}
