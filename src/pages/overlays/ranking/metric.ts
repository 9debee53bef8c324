import type { RankingMetric } from '../../../rules/overlay-payload.ts';
import { numberOr } from '../../../rules/values.ts';
import { query } from '../shared/address.ts';
import type { RankingEntry } from '../shared/page-faces.ts';

export const TOTALS = { gift: 'giftTotal', like: 'likeTotal', comment: 'commentTotal' } as const;

const asked = window.__RANK_METRIC || query.get('metric');

/** What the viewers of this page are ranked by. */
export const metric: RankingMetric = asked === 'like' || asked === 'comment' ? asked : 'gift';

export function totalOf(entry: RankingEntry | undefined): number {
  return numberOr(entry?.[TOTALS[metric]], 0);
}
