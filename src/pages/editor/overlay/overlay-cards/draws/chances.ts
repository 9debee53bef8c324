import { clamp, numberOr } from '../../../../../rules/values.ts';
import type { DrawItem } from './templates.ts';

/** How likely each entry of a list is. The streamer sets weights, and sees percentages. */

const MOST_WEIGHT = 99;

export function weightOf({ n }: DrawItem): number {
  return numberOr(n, 0);
}

export function weightSum(items: readonly DrawItem[]): number {
  return items.reduce((sum, item) => sum + weightOf(item), 0);
}

/** The next weight up or down. */
export function nextWeight(weight: number, direction: 1 | -1): number {
  return clamp(weight + direction, 1, MOST_WEIGHT);
}

/** In percent, as it is shown: small ones with one decimal. */
export function shownPercent(weight: number, sum: number): number {
  const percent = sum > 0 ? (weight / sum) * 100 : 0;
  return percent >= 10 ? Math.round(percent) : Math.round(percent * 10) / 10;
}

interface Grade {
  t: string;
  c: string;
}

/** From the percentage that is shown. */
export function gradeFor(percent: number): Grade {
  if (percent <= 5) return { t: 'SSR', c: '#ffc21a' };
  if (percent <= 15) return { t: 'SR', c: '#c08bff' };
  if (percent <= 40) return { t: 'R', c: '#6fb0ff' };
  return { t: 'N', c: '#b9c2cf' };
}

const ENTRY_COLOURS = [
  ...['#ff5c8a', '#ffb020', '#22c3b5', '#7b6cff', '#ff7a45'],
  ...['#3fa7ff', '#9fd630', '#e05cff', '#ff4d4d', '#14b8a6'],
];

/** As a wheel shows an item that has none. */
export const NO_COLOUR = '#888888';

/** For lists whose entries have no colours of their own. */
export function colourAt(index: number): string {
  return ENTRY_COLOURS[index % ENTRY_COLOURS.length] as string;
}

/** How often each entry comes out. `random`: from 0 to below 1. */
export function drawTimes(times: number, items: readonly DrawItem[], random: () => number): number[] {
  const sum = weightSum(items);
  const counts = items.map(() => 0);
  for (let draw = 0; draw < times; draw++) {
    let left = random() * sum;
    const hit = items.findIndex((item) => {
      left -= weightOf(item);
      return left < 0;
    });
    if (hit >= 0) counts[hit] = (counts[hit] ?? 0) + 1;
  }
  return counts;
}
