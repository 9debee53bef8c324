import { metricOf, TOTAL_OF } from '../../../rules/overlay/overlay-payload.ts';
import { numberOr } from '../../../rules/values.ts';
import { query } from '../shared/address.ts';
import type { RankingEntry } from '../shared/page-faces.ts';

/** What the viewers of this page are ranked by. */
export const metric = metricOf(window.__RANK_METRIC || query.get('metric'));

export function totalOf(entry: RankingEntry | undefined): number {
  return numberOr(entry?.[TOTAL_OF[metric]], 0);
}
