import type { WebSet } from '../../../../rules/editor/sets.ts';
import { shortDate } from '../../ui/index.ts';

/** By this the sets stand in order, the last one that was used or changed first. */
export function gpRecent({ usedAt = '', updatedAt = '' }: WebSet): string {
  return usedAt > updatedAt ? usedAt : updatedAt;
}

/** The member site writes Japan's time, and doesn't say so. */
export function withZone(time: string): string {
  return /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d(:\d\d)?$/.test(time) ? `${time.replace(' ', 'T')}+09:00` : time;
}

/** "きょう 08:05", "12/3 21:40". Empty for what is no time. */
export function dayAndTime(time: string, now: Date): string {
  const date = new Date(time.replace(' ', 'T'));
  if (Number.isNaN(date.getTime())) return '';
  const day = dayOf(date) >= dayOf(now) ? 'きょう' : dayOf(date) === dayOf(now, -1) ? 'きのう' : '';
  const [hour, minute] = [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0'));
  return `${day || shortDate(date.getMonth() + 1, date.getDate())} ${hour}:${minute}`;
}

/** Its midnight, or that of another day before or after it. */
function dayOf(date: Date, more = 0): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + more).getTime();
}
