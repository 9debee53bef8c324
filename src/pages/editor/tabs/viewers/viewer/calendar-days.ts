import { daysIn, weekdayOf } from '../../../../../rules/days.ts';
import type { ViewerDetail } from '../../../../../rules/editor/viewer-records.ts';

/** From the site's own record, by the streamer's word, missed, or nothing to miss. */
export type Attendance = 'auto' | 'manual' | 'missed' | 'none';

export interface CalendarDay {
  day: string;
  number: number;
  attendance: Attendance;
  isToday: boolean;
  isFuture: boolean;
}

type Marks = Pick<ViewerDetail, 'autoDays' | 'manualDays' | 'streamDays'>;

/** How many places stay empty before the first day, and the days. */
export function calendarOf(ym: string, today: string, marks: Marks | null): { before: number; days: CalendarDay[] } {
  const attendanceOn = (number: number): Attendance => {
    if (marks?.autoDays.includes(number)) return 'auto';
    if (marks?.manualDays.includes(number)) return 'manual';
    return marks?.streamDays.includes(number) ? 'missed' : 'none';
  };
  const days = Array.from({ length: daysIn(ym) }, (_, index): CalendarDay => {
    const number = index + 1;
    const day = `${ym}-${String(number).padStart(2, '0')}`;
    return {
      day,
      number,
      attendance: attendanceOn(number),
      isToday: day === today,
      isFuture: today !== '' && day > today,
    };
  });
  return { before: weekdayOf(`${ym}-01`), days };
}
