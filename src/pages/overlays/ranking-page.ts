import type { LocalOverlayPayload, RankingMetric } from '../../rules/overlay/overlay-payload.ts';
import { startRanking } from './ranking/index.ts';
import { metric } from './ranking/metric.ts';
import { isPolling, isPreview } from './shared/address.ts';
import { connect } from './shared/live-line.ts';

/** Our own page of a ranking: in the streaming software, and in the editor as a preview. */

const TITLES: Record<RankingMetric, string> = {
  gift: 'ギフトランキング',
  like: 'いいねランキング',
  comment: 'コメントランキング',
};

document.title = `${TITLES[metric]} オーバーレイ`;
const ranking = startRanking({ settings: window.__RANK_SETTINGS, polls: isPolling });
window.RankingCore = ranking;
// The editor's preview shows sample viewers.
if (!isPreview) {
  if (window.__OVERLAY_BOOT) draw(window.__OVERLAY_BOOT);
  if (!isPolling) connect('1')?.on('overlay:update', draw);
}

/** The member site has the looks from elsewhere, and leaves them out. */
function draw({ rankingSettings, rankingViewers }: Partial<LocalOverlayPayload>): void {
  ranking.render({ settings: rankingSettings?.[metric] ?? null, viewerStats: rankingViewers?.[metric] ?? [] });
}
