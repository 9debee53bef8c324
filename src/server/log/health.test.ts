import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Services } from '../services.ts';
import { createHealth, fmtElapsed, HEALTH_SUMMARY_MS, type Health } from './health.ts';

let lines: string[];
let health: Health;

beforeEach(() => {
  vi.useFakeTimers();
  lines = [];
  const log = { log: (category: string, line: string) => lines.push(`[${category}] ${line}`) };
  health = createHealth({ log: log as unknown as Services['log'] });
});
afterEach(() => {
  vi.useRealTimers();
});

function passMinutes(count: number) {
  for (let minute = 0; minute < count; minute++) {
    vi.advanceTimersByTime(HEALTH_SUMMARY_MS);
    health.emitHealthSummary();
  }
}

test.each([
  [999, '999ms'],
  [1000, '1.0s'],
  [59_960, '60.0s'],
  [61_000, '1m'],
  [3_599_999, '59m'],
  [3_780_000, '1h3m'],
])('%i ms is written %s', (ms, text) => {
  expect(fmtElapsed(ms)).toBe(text);
});

test('a state is written when it changes, with the one before and how long that lasted', () => {
  health.logStateTransition('MC', 'starting');
  vi.advanceTimersByTime(42_000);
  health.logStateTransition('MC', 'starting');
  health.logStateTransition('MC', 'running');
  expect(lines).toEqual(['[health] MC starting←なし', '[health] MC running←starting (42.0s)']);
});

test('quiet minutes write one line in thirty, and an error starts their count again', () => {
  passMinutes(16);
  health.healthCountRconList(true);
  health.healthCountError(undefined);
  health.healthCountError('ECONNREFUSED');
  health.healthCountError('ECONNREFUSED');
  passMinutes(1);
  expect(lines.splice(0)).toEqual(['[health] 60s rcon-list ok=1 ng=0 | err unknown=1 ECONNREFUSED=2']);

  passMinutes(29);
  expect(lines).toEqual([]);
  passMinutes(1);
  health.healthCountRconList(true);
  passMinutes(30);
  expect(lines).toEqual([
    '[health] 生存確認: 異常なし（直近30分）',
    '[health] 生存確認: 異常なし（直近30分・rcon-list ok=1）',
  ]);
});

test('a console that stays silent is written every minute until it answers or nobody asks it', () => {
  for (let minute = 0; minute < 2; minute++) {
    health.healthCountRconList(false);
    health.healthCountRconList(false);
    passMinutes(1);
  }
  health.healthCountRconList(true);
  passMinutes(1);
  expect(lines).toEqual([
    '[health] 60s rcon-list ok=0 ng=2 | rcon連続失敗 継続1m/2回',
    '[health] 60s rcon-list ok=0 ng=2 | rcon連続失敗 継続2m/4回',
  ]);

  health.healthCountRconList(false);
  passMinutes(3);
  expect(lines.slice(2)).toEqual(['[health] 60s rcon-list ok=1 ng=1 | rcon連続失敗 継続1m/1回']);
});
