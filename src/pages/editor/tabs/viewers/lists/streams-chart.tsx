import { signal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import type { StreamDay } from '../../../../../rules/editor/viewer-records.ts';
import { Button, Segments } from '../../../ui/index.ts';
import { changeOf, md, NONE, num } from '../formats.ts';
import { ChangeTag, DayWithName } from '../parts.tsx';
import { openedStream } from './arrange.ts';
import {
  bubblePlace,
  type ChartField,
  type ChartPoint,
  chartPoints,
  MOST_POINTS,
  nearestPoint,
} from './chart-points.ts';

const field = signal<ChartField>('coins');

const MOST_DOTS = 31;

interface StreamsChartProps {
  /** Newest first. */
  streams: readonly StreamDay[];
  onOpen(day: string): void;
}

/** How the streams went, one after the other. */
export function StreamsChart({ streams, onOpen }: StreamsChartProps) {
  const points = chartPoints(streams, field.value);
  return (
    <section class="vw-panel vw-chart">
      <header>
        <h3 class="vw-title">{field.value === 'coins' ? '配信ごとのコイン' : '配信ごとの来た人'}</h3>
        <Segments
          label="グラフ"
          value={field.value}
          options={[
            { value: 'coins', label: 'コイン' },
            { value: 'viewers', label: '来た人' },
          ]}
          onChange={(value) => {
            field.value = value;
          }}
        />
      </header>
      <Plot points={points} onOpen={onOpen} />
      <p class="vw-chart-ends">
        <span>{md(points[0]?.stream.day)}</span>
        {points.length > 1 && <span>{md(points.at(-1)?.stream.day)}</span>}
      </p>
      {streams.length > MOST_POINTS && <p class="vw-hint">{`新しい${MOST_POINTS}回を出しています。`}</p>}
      <p class="vw-hint">
        線をなぞる（指で触る）と、その回の数字が出ます。押すと止まり、「この回を詳しく」で開きます。
      </p>
    </section>
  );
}

function Plot({ points, onOpen }: { points: readonly ChartPoint[]; onOpen(day: string): void }) {
  const plot = useRef<HTMLDivElement>(null);
  const bubble = useRef<HTMLDivElement>(null);
  const [shown, setShown] = useState<{ index: number; isPinned: boolean } | null>(null);
  const point = shown && points[shown.index];

  // A press that replaces its own button is no longer inside when it comes here.
  useEffect(() => {
    const hide = (event: PointerEvent) => {
      if (plot.current && !event.composedPath().includes(plot.current)) setShown(null);
    };
    document.addEventListener('pointerdown', hide);
    return () => document.removeEventListener('pointerdown', hide);
  }, []);

  useLayoutEffect(() => {
    const [chart, box] = [plot.current, bubble.current];
    if (!point || !chart || !box) return;
    const { offsetWidth: width } = chart;
    box.style.left = `${bubblePlace((point.x / 100) * width, box.offsetWidth, width)}px`;
  });

  const follow = (event: PointerEvent, isPinned: boolean) => {
    const { current: chart } = plot;
    if (!chart || (bubble.current && event.composedPath().includes(bubble.current))) return;
    const { left, width } = chart.getBoundingClientRect();
    setShown({ index: nearestPoint(points, (100 * (event.clientX - left)) / width), isPinned });
  };

  const line = points.map(({ x, y }) => `${x.toFixed(2)},${y.toFixed(2)}`).join(' ');
  const most = Math.max(...points.map(({ value }) => value));
  const peak = points.find(({ value }) => most > 0 && value === most);
  return (
    <div
      ref={plot}
      class={`vw-plot vw-plot-${field.value}`}
      onPointerMove={(event) => shown?.isPinned || follow(event, false)}
      onPointerDown={(event) => follow(event, true)}
      onPointerLeave={({ pointerType }) => pointerType === 'mouse' && !shown?.isPinned && setShown(null)}
    >
      <svg viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
        <linearGradient id="vw-fade" x2="0" y2="1">
          <stop offset="0" stop-opacity="0.28" />
          <stop offset="1" stop-opacity="0.02" />
        </linearGradient>
        {[0, 50, 100].map((y) => (
          <line key={y} class="vw-guide" x2={100} y1={y} y2={y} />
        ))}
        {points.length > 1 && <polygon points={`0,100 ${line} 100,100`} fill="url(#vw-fade)" />}
        <polyline points={line} />
        {point && <line class="vw-cursor" x1={point.x} x2={point.x} y2={100} />}
      </svg>
      {points.length <= MOST_DOTS &&
        points.map(({ x, y, stream: { day } }) => (
          <i key={day} class={`vw-dot ${day === openedStream.value ? 'vw-dot-open' : ''}`} style={placeOf({ x, y })} />
        ))}
      {peak && (
        <span class="vw-peak" style={{ ...placeOf(peak), translate: `${-peak.x}% -26px` }}>
          {num(most)}
        </span>
      )}
      {/* At the start of the line the number stands there already. */}
      {peak && peak.x >= 10 && (
        <span class="vw-scale" style={{ top: `${peak.y}%` }}>
          {num(most)}
        </span>
      )}
      <span class="vw-scale" style={{ top: '100%' }}>
        0
      </span>
      {point && (
        <>
          <i class="vw-dot vw-dot-shown" style={placeOf(point)} />
          <div ref={bubble} class="vw-bubble">
            <Facts point={point} />
            <Button
              dense
              onPress={() => {
                setShown(null);
                onOpen(point.stream.day);
              }}
            >
              この回を詳しく ▼
            </Button>
          </div>
        </>
      )}
    </div>
  );
}

const placeOf = ({ x, y }: { x: number; y: number }) => ({ left: `${x}%`, top: `${y}%` });

function Facts({ point: { stream, before } }: { point: ChartPoint }) {
  const change = before && changeOf(stream[field.value], before[field.value]);
  return (
    <dl>
      <dt>
        <DayWithName day={stream.day} />
      </dt>
      <dt>コイン</dt>
      <dd>{num(stream.coins)}</dd>
      <dt>来た人</dt>
      <dd>{`${num(stream.viewers)}人`}</dd>
      {before && (
        <>
          <dt>前の回より</dt>
          <dd>{change ? <ChangeTag change={change} /> : NONE}</dd>
        </>
      )}
    </dl>
  );
}
