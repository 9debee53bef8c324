import type { RankingMetric } from '../../../../rules/overlay/overlay-payload.ts';
import type { RankingSettings } from '../../../../rules/overlay/overlay-settings.ts';
import { type AccountRankings, changeOfRankLook } from '../../../../rules/overlay/ranking-looks.ts';
import { topTab } from '../../frame/tabs.ts';
import { ask, failureText, settingsIn } from '../../saving/request.ts';
import { registerSave } from '../../saving/save-gate.ts';
import { createSavedRecord } from '../../saving/saved-record.ts';
import { pcToast } from '../../ui/index.ts';

/** How the three rankings look, in every set and slot. */

const PATH = '/api/web/account-rankings';
const PAUSE_MS = 450;
const REFRESH_MS = 20_000;

export const rankings = createSavedRecord<AccountRankings>({
  pauseMs: PAUSE_MS,
  read: async () => settingsIn(await ask('GET', PATH)),
  save: async (settings, { keepalive }) => settingsIn(await ask('PUT', PATH, { body: { settings }, keepalive })),
  tellUnsaved(answer) {
    const message = failureText(answer, 'ランキングの設定を保存できませんでした');
    pcToast(message);
    return message;
  },
});

/** Before they are shown for the first time. */
export async function loadRankings(): Promise<void> {
  if (await rankings.read()) return;
  pcToast('ランキングの設定を読み込めませんでした。通信を確認してください。');
}

export function changeRanking(metric: RankingMetric, fields: Partial<RankingSettings>): boolean {
  const record = rankings.value.value;
  if (record) return rankings.change(changeOfRankLook(record, metric, fields));
  pcToast('設定を読み込めていないため保存を見送りました');
  return false;
}

/** They may be changed on another device, and the site doesn't tell. */
export function followRankings(): void {
  registerSave(rankings.flush, rankings.leave);
  setInterval(() => {
    const isInView = topTab.value?.name === 'overlay' && !document.hidden;
    if (isInView && rankings.value.value) void rankings.read();
  }, REFRESH_MS);
}
