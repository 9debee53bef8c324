import type { RankingMetric } from './overlay-payload.ts';
import { RANK_ACCOUNT_KEYS, type RankingSettings } from './overlay-settings.ts';

/**
 * The looks of the three rankings as the member site keeps them, in one flat record: "rankTitle" is the gift ranking's,
 * "rankLikeTitle" and "rankCommentTitle" are the others'. It may hold more than we know of.
 */
export type AccountRankings = Readonly<Record<string, unknown>>;

const PREFIX: Readonly<Record<RankingMetric, string>> = { gift: 'rank', like: 'rankLike', comment: 'rankComment' };

/** The look of one ranking. Where it was never set, that of the gift ranking stands in. */
export function rankLookOf(record: AccountRankings, metric: RankingMetric): Partial<RankingSettings> {
  const fields = RANK_ACCOUNT_KEYS.map((key) => {
    const { [storedKey(key, metric)]: value = record[key] } = record;
    return [key, value];
  });
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined));
}

/**
 * What to store when `fields` of one ranking change. From then on it has a look of its own, so what it had from the gift
 * ranking goes along.
 */
export function changeOfRankLook(
  record: AccountRankings,
  metric: RankingMetric,
  fields: Partial<RankingSettings>,
): AccountRankings {
  const look = Object.entries(storedRankLook(rankLookOf(record, metric), metric));
  const borrowed = look.filter(([key]) => record[key] === undefined);
  return { ...Object.fromEntries(borrowed), ...storedRankLook(fields, metric) };
}

/** Settings of one ranking under the names that the record has for them. */
export function storedRankLook(look: Partial<RankingSettings>, metric: RankingMetric): AccountRankings {
  return Object.fromEntries(Object.entries(look).map(([key, value]) => [storedKey(key, metric), value]));
}

function storedKey(key: string, metric: RankingMetric): string {
  return key.replace(/^rank/, PREFIX[metric]);
}
