import type { RouletteItem } from '../records.ts';
import { textOf } from '../text.ts';
import { clamp } from '../values.ts';
import { rouletteItemChances } from './roulette-items.ts';

export const ROULETTE_SEC_MIN = 5;
export const ROULETTE_SEC_MAX = 30;
export const ROULETTE_SEC_DEF = 15;
/**
 * From a landing to the next spin. The board blinks for 1.2 s and holds the result for 1.8 s; then it redraws itself
 * and would lose a spin that had begun.
 */
export const ROULETTE_GAP_MS = 3300;
/** How long after its end a spin waits for the overlay's report before it counts as landed. */
export const ROULETTE_GRACE_MS = 3000;

/** Gives a number from 0 to below 1, as `Math.random` does. */
export type RandomSource = () => number;

/** The item that wins, by the items' chances; one with chance 0 never does. */
export function pickRouletteItem(
  items: readonly RouletteItem[],
  random: RandomSource,
): { index: number; name: string } | null {
  const draw = random() * 100;
  let sum = 0;
  let winner: { index: number; name: string } | null = null;
  const chances = rouletteItemChances(items);
  for (const [index, { name }] of items.entries()) {
    const chance = chances[index] ?? 0;
    if (chance <= 0) continue;
    winner = { index, name };
    sum += chance;
    if (sum > draw) break;
  }
  // Rounding can leave the sum just below the draw: then the last item that can win has won.
  return winner;
}

/** The gift that wins. A name that is listed twice is not twice as likely. */
export function pickRouletteWinner(
  giftNames: readonly string[],
  random: RandomSource,
): { eligible: string[]; resultGiftName: string } | null {
  const eligible = [...new Set(giftNames)].filter(Boolean);
  const resultGiftName = eligible[Math.floor(random() * eligible.length)];
  return resultGiftName === undefined ? null : { eligible, resultGiftName };
}

/** How long a roulette step spins. */
export function rouletteSeconds(value: unknown): number {
  const seconds = Number.parseInt(textOf(value), 10) || ROULETTE_SEC_DEF;
  return clamp(seconds, ROULETTE_SEC_MIN, ROULETTE_SEC_MAX);
}

/** No third answer: a viewer's spin is never dropped, however many wait before it. */
export function planRouletteQueue(spinning: boolean): 'queue' | 'now' {
  return spinning ? 'queue' : 'now';
}
