import type { ViewerReview } from '../../../../../rules/editor/viewer-records.ts';

/** How the share of new viewers who came again has changed, or why there is none yet. */
export function returnNote({ now, before, nowN }: ViewerReview['returnRate'] = {}): string {
  if (now == null) return '1か月以上の記録がたまると出ます';
  if (before == null) return `1〜2か月前に初めて来た ${nowN ?? 0}人のうち`;
  const change = now - before;
  const mark = change && ` ${change > 0 ? '▲' : '▼'}${Math.abs(change)}`;
  return `その前の月は ${before}%${mark || ''}`;
}
