import type { CoinSource } from '../matching/triggers.ts';

/** From which amount on a tile has which colour: those that viewers know from the platform itself. */
export type CoinTier = Readonly<{ from: number; color: string }>;

/** Rising. An amount below the first tier, and every amount of a source without tiers, is gold. */
export const COIN_TIERS: Readonly<Record<CoinSource, readonly CoinTier[]>> = {
  tiktok: [],
  bits: [
    { from: 1, color: '#8f9297' },
    { from: 100, color: '#9146ff' },
    { from: 1000, color: '#00b173' },
    { from: 5000, color: '#2f6fe0' },
    { from: 10_000, color: '#e03a2f' },
  ],
  // In yen.
  superchat: [
    { from: 100, color: '#1e88e5' },
    { from: 200, color: '#00b8d4' },
    { from: 500, color: '#9ccc32' },
    { from: 1000, color: '#ffca28' },
    { from: 2000, color: '#f57c00' },
    { from: 5000, color: '#e91e63' },
    { from: 10_000, color: '#e62117' },
  ],
};

export const COIN_GOLD = '#f5c518';

export function coinTierColor(source: CoinSource, amount: number | null): string {
  const reached = COIN_TIERS[source].filter(({ from }) => amount !== null && from <= amount);
  return reached.at(-1)?.color ?? COIN_GOLD;
}
