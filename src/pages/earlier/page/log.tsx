import { signal } from '@preact/signals';
import { onServerEvent } from '../../editor/frame/server-events.ts';
import type { LogLine } from '../../editor/live/log/lines.ts';
import { LogLines } from '../../editor/live/log/log.tsx';

/** A live of many hours doesn't make the page grow. */
const MOST_LINES = 500;
const BURST_MS = 100;

const lines = signal<readonly LogLine[]>([]);
let count = 0;

export const lineOf = (text: string): LogLine => ({ id: ++count, at: Date.now(), text });

export function withLine(all: readonly LogLine[], line: LogLine): readonly LogLine[] {
  return [...all.slice(1 - MOST_LINES), line];
}

/**
 * One gift prints a dozen lines, and each drawing looks at all that are there: in a rush of gifts nothing else would be
 * done. So they are shown together.
 */
export function inBursts<Item>(show: (fresh: readonly Item[]) => unknown): (item: Item) => void {
  let waiting: Item[] = [];
  const showAll = () => {
    const fresh = waiting;
    waiting = [];
    show(fresh);
  };
  return (item) => {
    if (waiting.length === 0) setTimeout(showAll, BURST_MS);
    waiting.push(item);
  };
}

const append = inBursts<LogLine>((fresh) => {
  lines.value = fresh.reduce(withLine, lines.value);
});

export const appendLogLine = (text: string): void => append(lineOf(text));

export function followLog(): void {
  onServerEvent('log', appendLogLine);
}

export function LogPanel() {
  return (
    <section class="page-log">
      <h2 id="log-title">ログ</h2>
      <LogLines all={lines.value} />
    </section>
  );
}
