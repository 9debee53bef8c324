/** Days and months as texts, "2026-03-05" and "2026-03": they sort by themselves, and no time zone moves them. */

const DAY_MS = 24 * 60 * 60 * 1000;

const TO_JAPAN_MS = 9 * 3_600_000;

export function dayInJapan(now: number): string {
  return new Date(now + TO_JAPAN_MS).toISOString().slice(0, 10);
}

/** On this machine's calendar. */
export function ymd(date: Date): string {
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return [year, month, day].map((part) => String(part).padStart(2, '0')).join('-');
}

export function shiftDay(day: string, days: number): string {
  return new Date(Date.parse(day) + days * DAY_MS).toISOString().slice(0, 10);
}

export function ymShift(month: string, months: number): string {
  const [year = 0, number = 0] = month.split('-').map(Number);
  return new Date(Date.UTC(year, number - 1 + months)).toISOString().slice(0, 7);
}

export function daysIn(month: string): number {
  return Number(shiftDay(`${ymShift(month, 1)}-01`, -1).slice(-2));
}

/** From 0 for Sunday. */
export function weekdayOf(day: string): number {
  return new Date(Date.parse(day)).getUTCDay();
}
