import { existsSync, mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { endWithReason } from '../lib/end-with-reason.ts';
import type { Services } from '../services.ts';
import { endUnheard, logCodeAge, logLastCrash } from './start-notes.ts';

vi.mock('../lib/end-with-reason.ts', () => ({ endWithReason: vi.fn() }));

const log = vi.fn();
let folder: string;
let services: Services;

beforeEach(() => {
  log.mockClear();
  folder = mkdtempSync(join(tmpdir(), 'start-notes-'));
  services = { log: { log, warn: log }, config: { USER_DATA: folder, PROGRAM_DIR: folder } } as unknown as Services;
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

test.each([
  ['{"at":"2026-12-25T11:00:00Z","code":0,"signal":null}', '2026-12-25T11:00:00Z / code=0'],
  ['{"signal":"SIGKILL"}', '時刻不明 / code=? signal=SIGKILL'],
  ['{"at":', '時刻不明 / code=?'],
  ['null', '時刻不明 / code=?'],
])('the crash note %s is reported once', (note, told) => {
  writeFileSync(join(folder, 'last-crash.json'), note);
  logLastCrash(services);
  logLastCrash(services);
  expect(log).toHaveBeenCalledExactlyOnceWith('app', `⚠️ 前回アプリが異常終了していました（${told}）`);
  expect(existsSync(join(folder, 'last-crash.json'))).toBe(false);
});

test('the newest code file is named', () => {
  logCodeAge(services);
  mkdirSync(join(folder, 'src/server/http'), { recursive: true });
  for (const [file, time] of [
    ['src/server/index.ts', 1000],
    ['src/server/http/gate.ts', 2000.5],
  ] as const) {
    writeFileSync(join(folder, file), '');
    utimesSync(join(folder, file), time, time);
  }
  logCodeAge(services);
  expect(log.mock.calls).toEqual([
    ['app', 'コード最終更新: 不明'],
    ['app', 'コード最終更新: src/server/http/gate.ts 1970-01-01T00:33:20.500Z'],
  ]);
});

test('a port that Windows has reserved is no matter of rights', async () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  const listening = { config: { HTTP_PORT: 3000 }, health: { healthCountError() {} }, log: { error: log } };
  await endUnheard(listening as unknown as Services, Object.assign(new Error('listen EACCES'), { code: 'EACCES' }));
  expect(endWithReason).toHaveBeenCalledWith(expect.stringMatching(/^Windows がポート3000を予約している/));
  expect(log).toHaveBeenCalledWith('net', 'listen :3000 失敗 code=EACCES: listen EACCES');
});
