import { signal } from '@preact/signals';
import { onServerEvent } from '../../editor/frame/server-events.ts';
import type { LogLine } from '../../editor/log/lines.ts';
import { LogLines } from '../../editor/log/log.tsx';

/** A live of many hours doesn't make the page grow. */
const MOST_LINES = 500;

const lines = signal<readonly LogLine[]>([]);
let count = 0;

export function appendLogLine(text: string): void {
  lines.value = withLine(lines.value, text);
}

export function withLine(all: readonly LogLine[], text: string): readonly LogLine[] {
  return [...all.slice(1 - MOST_LINES), { id: ++count, at: Date.now(), text }];
}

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
