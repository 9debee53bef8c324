/** How the figures of the records are written. What is missing reads as 0, or as a dash where there is none. */
import { ymd } from '../../../../rules/days.ts';
import { withCommas } from '../../../../rules/text.ts';
import { numberOr } from '../../../../rules/values.ts';
import { dateText, shortDate } from '../../ui/index.ts';
import { today } from './conditions.ts';

export { withCommas as num } from '../../../../rules/text.ts';

export const NONE = '—';

/** Since when the member site counts them. */
export const BATTLES_SINCE = '2026年11月14日';
export const LENGTHS_SINCE = '11月7日';

/** Cut, never rounded up: 999,999 is no million. */
export function short(value: number): string {
  if (value < 1_000_000) return `${Math.floor(value / 1000)}k`;
  if (value < 10_000_000) return `${Math.floor(value / 10_000) / 100}M`;
  if (value < 100_000_000) return `${Math.floor(value / 100_000) / 10}M`;
  return `${Math.floor(value / 1_000_000)}M`;
}

/** For cards, where a long number has no room. */
export function mnum(value: unknown, isNarrow: boolean): string {
  const number = numberOr(value, 0);
  return isNarrow && number >= 100_000 ? short(number) : withCommas(number);
}

/** For a row of six filters. */
export function siteCount(viewers: number, isNarrow: boolean): string {
  if (viewers < 1000 || !isNarrow) return withCommas(viewers);
  return viewers < 10_000 ? `${Math.floor(viewers / 100) / 10}k` : `${Math.floor(viewers / 1000)}k`;
}

/** "3/5", and "2026/3/5" once that day has come again: it would pass for the latest one. */
export function md(day: string | undefined): string {
  const [year, month, date] = day?.split('-').map(Number) ?? [];
  if (!day || !year || !month || !date) return NONE;
  const hasComeAgain = `${year + 1}${day.slice(4)}` <= today.value;
  return hasComeAgain ? dateText(year, month, date) : shortDate(month, date);
}

export function fmtDay(day: string | undefined): string {
  const [year, month, date] = day?.split('-').map(Number) ?? [];
  return year && month && date ? `${year}年${month}月${date}日` : '';
}

/** "21:07" on this machine's clock. */
export function hhmm(ms: number | undefined): string {
  if (!ms) return '';
  const time = new Date(ms);
  return `${time.getHours()}:${String(time.getMinutes()).padStart(2, '0')}`;
}

/** "12/5 21:07" */
export function hm(ms: number): string {
  return `${md(ymd(new Date(ms)))} ${hhmm(ms)}`;
}

/** "1時間5分", and a dash for a length that wasn't recorded. */
export function dur(minutes: number): string {
  if (!minutes) return NONE;
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60];
  return [hours && `${hours}時間`, rest && `${rest}分`].filter(Boolean).join('');
}

export interface Change {
  goes: 'up' | 'down' | 'even';
  text: string;
}

/** Null where there is nothing to compare with. */
export function changeOf(now: number, before: number | undefined): Change | null {
  if (!before) return null;
  const percent = Math.round((100 * (now - before)) / before);
  if (percent >= 200) return { goes: 'up', text: `↑${Math.round(now / before)}倍` };
  if (percent > 0) return { goes: 'up', text: `↑${percent}%` };
  return percent < 0 ? { goes: 'down', text: `↓${-percent}%` } : { goes: 'even', text: '±0%' };
}
