import type { StreamDay } from '../../../../../rules/editor/viewer-records.ts';
import { Button, Empty, Segments } from '../../../ui/index.ts';
import { changeOf, dur, hhmm, NONE, num } from '../formats.ts';
import { seeDay } from '../inner-tabs.ts';
import { isNarrow } from '../narrow.ts';
import { ChangeTag, DayWithName, Missing, Who } from '../parts.tsx';
import { type Column, Table } from '../table.tsx';
import { openedStream, prevOf, type StreamOrder, sortS, streamOrder } from './arrange.ts';
import { streamsCsv } from './csv.ts';
import { ListFrame } from './list-frame.tsx';
import { StreamDetail } from './stream-detail.tsx';
import { StreamsChart } from './streams-chart.tsx';
import { streamTotals } from './totals.ts';

const ORDERS: readonly { value: StreamOrder; label: string }[] = [
  { value: 'new', label: '新しい順' },
  { value: 'coins', label: 'コインが多い順' },
  { value: 'viewers', label: '来た人が多い順' },
];

const COLUMNS: readonly Column[] = [
  { label: '日にち・時間' },
  { label: '長さ', isNumber: true },
  { label: 'コイン', isNumber: true },
  { label: 'うちバトル', isNumber: true },
  { label: '来た人', isNumber: true },
  { label: '初めて', isNumber: true },
  { label: 'いちばん応援してくれた人', share: 30 },
  { label: '', isNumber: true },
];

/** The days with a broadcast. */
export function StreamsView() {
  return (
    <ListFrame
      list="streams"
      totals={streamTotals}
      csvName="配信ごと"
      csv={({ streams }) => streamsCsv(streams)}
      tools={
        <Segments
          label="並び順"
          value={streamOrder.value}
          options={ORDERS}
          onChange={(order) => {
            streamOrder.value = order;
          }}
        />
      }
    >
      {({ streams }) =>
        streams.length === 0 ? (
          <Empty icon="broadcast" text="この期間に配信した記録はありません。" />
        ) : (
          <>
            <StreamsChart streams={streams} onOpen={openFromChart} />
            {isNarrow.value ? <Cards streams={streams} /> : <Rows streams={streams} />}
          </>
        )
      }
    </ListFrame>
  );
}

const rowId = (day: string) => `vw-stream-${day}`;

function openFromChart(day: string) {
  openedStream.value = day;
  // By then the row is open.
  requestAnimationFrame(() => document.getElementById(rowId(day))?.scrollIntoView({ behavior: 'smooth' }));
}

function toggle({ day }: StreamDay) {
  openedStream.value = openedStream.value === day ? '' : day;
}

/** "20:00〜22:40（2回）" */
function timesOf({ firstAt, lastAt, sessions }: StreamDay): string {
  if (!firstAt) return '';
  return `${hhmm(firstAt)}〜${hhmm(lastAt)}${sessions > 1 ? `（${sessions}回）` : ''}`;
}

interface StreamsProps {
  streams: readonly StreamDay[];
}

function Rows({ streams }: StreamsProps) {
  return (
    <Table columns={COLUMNS}>
      {sortS(streams, streamOrder.value).map((stream) => (
        <Row key={stream.day} stream={stream} streams={streams} />
      ))}
    </Table>
  );
}

function Row({ stream, streams }: { stream: StreamDay } & StreamsProps) {
  const { day, minutes, coins, battlePts, viewers, first, top } = stream;
  const isOpen = openedStream.value === day;
  return (
    <>
      <tr
        id={rowId(day)}
        class={isOpen ? 'vw-row vw-open' : 'vw-row'}
        data-presses="one"
        onClick={() => toggle(stream)}
      >
        <td>
          <button type="button" class="vw-name" aria-expanded={isOpen}>
            <DayWithName day={day} />
          </button>
          <small class="vw-below">{timesOf(stream)}</small>
        </td>
        <td class="vw-number">{dur(minutes)}</td>
        <td class="vw-number vw-coins">{num(coins)}</td>
        <td class="vw-number">{battlePts ? num(battlePts) : NONE}</td>
        <td class="vw-number">{`${num(viewers)}人`}</td>
        <td class="vw-number">{`${num(first)}人`}</td>
        <td>{top ? <Who person={top} mark={num(top.coins)} /> : <Missing />}</td>
        <td class="vw-number">
          <Button
            dense
            onPress={(event) => {
              event.stopPropagation();
              seeDay(day);
            }}
          >
            人を見る
          </Button>
        </td>
      </tr>
      {isOpen && (
        <tr class="vw-detail">
          <td colSpan={COLUMNS.length}>
            <StreamDetail stream={stream} before={prevOf(streams, stream)} />
          </td>
        </tr>
      )}
    </>
  );
}

function Cards({ streams }: StreamsProps) {
  return (
    <ol class="vw-cards">
      {sortS(streams, streamOrder.value).map((stream) => (
        <Card key={stream.day} stream={stream} before={prevOf(streams, stream)} />
      ))}
    </ol>
  );
}

function Card({ stream, before }: { stream: StreamDay; before: StreamDay | undefined }) {
  const { day, minutes, coins, battlePts, viewers, first, top } = stream;
  const isOpen = openedStream.value === day;
  const change = changeOf(coins, before?.coins);
  return (
    <li id={rowId(day)}>
      <button type="button" class="vw-card" aria-expanded={isOpen} onClick={() => toggle(stream)}>
        <span class="vw-card-line">
          <DayWithName day={day} />
          <small>{timesOf(stream)}</small>
          <b class="vw-big">{num(coins)}</b>
          {change && <ChangeTag change={change} before="前の回より" />}
        </span>
        <span class="vw-card-line">
          <span>{`長さ ${dur(minutes)}`}</span>
          <span>{`来た人 ${num(viewers)}人`}</span>
          <span>{`初めて ${num(first)}人`}</span>
          {battlePts > 0 && <span>{`うちバトル ${num(battlePts)}`}</span>}
        </span>
        <span class="vw-card-line">
          いちばん
          {top ? <Who person={top} mark={num(top.coins)} /> : <Missing />}
          <span class="vw-card-end">{isOpen ? '閉じる ▲' : '詳しく ▼'}</span>
        </span>
      </button>
      {isOpen && <StreamDetail stream={stream} before={before} />}
    </li>
  );
}
