import { ymShift } from '../../../../../rules/days.ts';
import { addNotice, Failed, IconButton, usePress } from '../../../ui/index.ts';
import { Weekday } from '../parts.tsx';
import { failMsg } from '../source.ts';
import { type Attendance, type CalendarDay, calendarOf } from './calendar-days.ts';
import { markDay, type OpenedViewer, readMonth } from './opened-viewer.ts';

/** A month of attendance. It turns at once; its marks follow. */
export function Calendar({ viewer }: { viewer: OpenedViewer }) {
  const { month, facts } = viewer;
  const shown = month.value.value;
  const state = month.state.value;
  const today = facts.value?.today ?? '';
  const ym = month.owner.value || shown?.ym || today.slice(0, 7);
  const [year, number] = ym.split('-').map(Number);
  const turn = (months: number) => void readMonth(viewer, ymShift(ym, months));
  const { before, days } = calendarOf(ym, today, shown);
  return (
    <div class="vw-calendar">
      <div class="vw-calendar-head">
        <IconButton icon="previous" label="前の月" onPress={() => turn(-1)} />
        <strong>{`${year}年${number}月`}</strong>
        <IconButton icon="next" label="次の月" disabled={ym >= today.slice(0, 7)} onPress={() => turn(1)} />
      </div>
      {state.is === 'failed' && !shown ? (
        <Failed text={failMsg(state)} onRetry={() => readMonth(viewer)} />
      ) : (
        <div class="vw-days">
          {Array.from({ length: 7 }, (_, weekday) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a week has the same days every time.
            <span key={weekday} class="vw-weekday">
              <Weekday number={weekday} />
            </span>
          ))}
          {days.map((day) => (
            <Day
              key={day.day}
              day={day}
              column={day.number === 1 ? before + 1 : undefined}
              isRead={shown !== null}
              viewer={viewer}
            />
          ))}
        </div>
      )}
    </div>
  );
}

const TIPS: Readonly<Record<Attendance, string>> = {
  auto: '来た日（自動の記録＝消せません）',
  manual: '手で付けた日（押すと取り消し）',
  missed: '配信した日（押すと出席を付ける）',
  none: '押すと出席を付ける',
};

interface DayProps {
  day: CalendarDay;
  /** Where the month begins. */
  column: number | undefined;
  isRead: boolean;
  viewer: OpenedViewer;
}

function Day({ day: { day, number, attendance, isToday, isFuture }, column, isRead, viewer }: DayProps) {
  const press = usePress(() => {
    if (attendance !== 'auto') return markDay(viewer, day, attendance !== 'manual');
    addNotice('この日は本当に来た日（自動の記録）なので、消せません');
  });
  return (
    <button
      type="button"
      class={`vw-date vw-date-${attendance}`}
      style={column ? { gridColumnStart: column } : undefined}
      title={isFuture ? undefined : TIPS[attendance]}
      aria-current={isToday ? 'date' : undefined}
      disabled={isFuture || !isRead}
      onClick={press}
    >
      {number}
    </button>
  );
}
