import type { LiveStatus } from '../../../../rules/editor/page.ts';
import type { WebSet } from '../../../../rules/editor/sets.ts';
import { shortDate } from '../../ui/index.ts';

/** The sets that drive a game of the browser, as the tab for phones lists them. */

const SHOWN = 5;

/** The list's order stays. The live one is always there, and doesn't count. */
export function firstSets(sets: readonly WebSet[], live: number | null): readonly WebSet[] {
  let others = 0;
  return sets.filter(({ id }) => id === live || ++others <= SHOWN);
}

/** "きょう", "きのう", "5日前", "12/3". Empty for what is no time. */
export function dayText(time: string, now: Date): string {
  const date = new Date(time.replace(' ', 'T'));
  if (Number.isNaN(date.getTime())) return '';
  const midnight = (day: Date) => new Date(day.getFullYear(), day.getMonth(), day.getDate()).getTime();
  const days = Math.round((midnight(now) - midnight(date)) / (24 * 60 * 60 * 1000));
  if (days <= 0) return 'きょう';
  if (days === 1) return 'きのう';
  return days < 14 ? `${days}日前` : shortDate(date.getMonth() + 1, date.getDate());
}

/** The set that the live is tied to. Null while nothing is live. */
export function liveSetOf(status: LiveStatus | null): { id: number; name: string } | null {
  if (!status || status.state === 'disconnected' || !status.liveSetId) return null;
  return { id: Number(status.liveSetId), name: status.liveSetName || '配信中のセット' };
}

/** The set that was played last, is in use, and yet gets no gifts: the live is another set's. */
export function setWithoutGifts(sets: readonly WebSet[], live: number | null, played: number | null): WebSet | null {
  if (live === null || played === live) return null;
  return sets.find(({ id, active }) => active && id === played) ?? null;
}
