import { TX } from './words.ts';

/** "12/26", and "26.12." where the page's language writes it so. */
export function shortDate(month: number, day: number): string {
  return figuresOr(TX('{num}月{num2}日', { num: month, num2: day }), `${month}/${day}`);
}

/** The same with its year. */
export function dateText(year: number, month: number, day: number): string {
  const date = TX('{num}年{num2}月{num3}日', { num: year, num2: month, num3: day });
  return figuresOr(date, `${year}/${month}/${day}`);
}

/** Date and time where the streamer is. What can't be read stays as it is. */
export function timeText(value: string): string {
  const time = new Date(value);
  if (Number.isNaN(time.getTime())) return value;
  const clock = [time.getHours(), time.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':');
  return `${dateText(time.getFullYear(), time.getMonth() + 1, time.getDate())} ${clock}`;
}

/** A language that has words between the figures goes without them where there is little room. */
function figuresOr(written: string, short: string): string {
  return /^[\d./ -]+$/.test(written) ? written : short;
}
