import type { CoinSource } from '../../../../rules/matching/trigger-match.ts';
import { COIN_TIERS, coinTierColor } from '../../../../rules/overlay/coin-tiers.ts';
import type { TriggerSettings } from '../../../../rules/records.ts';
import { withCommas } from '../../../../rules/text.ts';
import { numberOr } from '../../../../rules/values.ts';
import { COIN_LABELS, coinSourceOf } from './coin-sources.ts';

/** What stands in place of a gift's picture when an amount decides. */
export interface CoinTile {
  /** Whose mark is in the band. Null: the money of all sites together. */
  source: CoinSource | null;
  title: string;
  color: string;
  /** One below the other when there are two. */
  numbers: readonly string[];
}

export function coinTile(data: TriggerSettings): CoinTile {
  const source = coinSourceOf(data);
  const { min, max } = boundsOf(data);
  const isOfAll = data.coinMode === 'cumulative' && !data.coinSource;
  return {
    source: isOfAll ? null : source,
    title: isOfAll ? 'すべてのサイトの合計' : COIN_LABELS[source],
    color: coinTierColor(source, min ?? max),
    numbers: numbersOf(source, min, max),
  };
}

function numbersOf(source: CoinSource, min: number | null, max: number | null): string[] {
  if (min === null) return [max === null ? (source === 'superchat' ? '¥' : '＊') : `≤${max}`];
  if (max === null) return [`${min}+`];
  return min === max ? [String(min)] : [String(min), String(max)];
}

/** Null for an open end. */
export function boundsOf({ min, max }: TriggerSettings): { min: number | null; max: number | null } {
  const bound = (value: unknown) => (value === '' ? null : numberOr(value, null));
  return { min: bound(min), max: bound(max) };
}

/** The amounts that viewers know from the platform. They fill the fields of a range. */
export function coinTiers(source: CoinSource): { min: number; max: number | null; color: string; label: string }[] {
  return COIN_TIERS[source].map(({ from, color }, index, tiers) => {
    const next = tiers[index + 1];
    const max = next ? next.from - 1 : null;
    const first = `${source === 'superchat' ? '¥' : ''}${withCommas(from)}`;
    return { min: from, max, color, label: max === null ? `${first}以上` : `${first}〜${withCommas(max)}` };
  });
}
