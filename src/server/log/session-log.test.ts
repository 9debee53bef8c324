import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSessionLog } from './session-log.ts';

let userData: string;
let logs: string;

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'session-log-'));
  logs = join(userData, 'logs');
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
  rmSync(userData, { recursive: true, force: true });
});

/** The file's lines without their times. */
function written(): string[] {
  const lines = readdirSync(logs).flatMap((name) => readFileSync(join(logs, name), 'utf8').split('\n'));
  return lines.filter(Boolean).map((line) => line.replace(/^\[\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z\] /, ''));
}

test('each event is one line, without secrets', async () => {
  const log = createSessionLog();
  log.log('app', 'before the log opens');
  log.init(userData);
  log.addSecret('token-1');
  log.addSecret('abc');
  log.addSecret(undefined);

  log.log('mc', 'one\r\ntwo\nthree\rfour');
  log.warn('net', 'token-1, abc, token-1');
  log.error('crash', Object.create(null));
  log.debug('gift', 'not asked for');
  vi.stubEnv('QVR_LOG_DEBUG', '1');
  log.debug('gift', 'asked for');

  await vi.waitFor(() =>
    expect(written()).toEqual([
      `[app] ログ開始 pid=${process.pid}`,
      '[mc] one two three four',
      '[WARN] [net] ***, abc, ***',
      '[ERROR] [crash] [object]',
      '[DEBUG] [gift] asked for',
    ]),
  );
});

test('a process that ends in the middle of a write leaves every line once and in order', () => {
  // The second timer ends the process right after the log's own, due at the same moment, has started its write.
  const program = `
    const { createSessionLog } = await import(${JSON.stringify(new URL('./session-log.ts', import.meta.url).href)});
    const log = createSessionLog();
    log.init(${JSON.stringify(userData)});
    setTimeout(() => {
      log.log('gift', 30000);
      process.exit(7);
    }, 20);
    for (let i = 0; i < 30000; i++) log.log('gift', i);`;
  const { status } = spawnSync(process.execPath, ['--input-type=module', '-e', program]);
  expect(status).toBe(7);
  const lines = written().slice(1);
  expect(lines).toHaveLength(30001);
  expect(lines.findIndex((line, index) => line !== `[gift] ${index}`)).toBe(-1);
});

test('a start deletes session logs older than a week and nothing else', async () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 25, 20, 5, 9), toFake: ['Date'] });
  const week = 7 * 24 * 60 * 60;
  mkdirSync(logs);
  for (const [name, age] of [
    ['session-20261218-200507.log', week + 1],
    ['session-20261219-200507.log', week - 1],
    ['session-1.log', week + 1],
    ['session-20261218-2005.log', week + 1],
  ] as const) {
    writeFileSync(join(logs, name), '');
    utimesSync(join(logs, name), Date.now() / 1000 - age, Date.now() / 1000 - age);
  }
  const log = createSessionLog();
  log.init(userData);
  await vi.waitFor(() => expect(readdirSync(logs)).toHaveLength(4));
  const recent = await log.getRecentSessionFiles(5);
  expect(recent.map((path) => basename(path))).toEqual(['session-20261225-200509.log', 'session-20261219-200507.log']);
  expect(await log.getRecentSessionFiles(1)).toEqual(recent.slice(0, 1));
});

test('without a folder to write to, the program runs on without a log', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  writeFileSync(logs, 'a file in the way');
  const log = createSessionLog();
  log.init(userData);
  log.log('app', 'lost');
  expect(warn).toHaveBeenCalledExactlyOnceWith('[logger] 初期化に失敗:', expect.any(String));
  expect(await log.getRecentSessionFiles(2)).toEqual([]);
  warn.mockRestore();
});
