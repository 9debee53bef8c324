import type { StreamDay } from '../../../../../rules/editor/viewer-records.ts';

export type ChartField = 'coins' | 'viewers';

/** More would crowd the line. */
export const MOST_POINTS = 60;

export interface ChartPoint {
  /** Per cent of the chart, from its start and its top. */
  x: number;
  y: number;
  value: number;
  stream: StreamDay;
  before: StreamDay | undefined;
}

/** The newest days, from the oldest to the newest. */
export function chartPoints(streams: readonly StreamDay[], field: ChartField): ChartPoint[] {
  const days = streams.slice(0, MOST_POINTS).reverse();
  const most = Math.max(0, ...days.map((day) => day[field] || 0));
  const top = most * 1.1 || 1;
  return days.map((stream, index) => {
    const value = stream[field] || 0;
    const x = days.length === 1 ? 50 : (100 * index) / (days.length - 1);
    return { x, y: 100 - (100 * value) / top, value, stream, before: days[index - 1] };
  });
}

/** `x`: per cent of the chart. */
export function nearestPoint(points: readonly ChartPoint[], x: number): number {
  const distances = points.map((point) => Math.abs(point.x - x));
  return distances.indexOf(Math.min(...distances));
}

const BESIDE = 12;
const OVER_THE_EDGE = 34;

/** Where the bubble of a point begins, all in pixels. */
export function bubblePlace(point: number, bubble: number, chart: number): number {
  const after = point + BESIDE;
  const place = after + bubble > chart ? point - BESIDE - bubble : after;
  return Math.max(-OVER_THE_EDGE, Math.min(place, chart - bubble));
}
