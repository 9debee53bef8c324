import { existsSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { endWithReason } from '../lib/end-with-reason.ts';
import { guard } from '../lib/guard.ts';
import type { Services } from '../services.ts';

/** The shell leaves this file when the server ended without being told to. It is reported once. */
export function logLastCrash(services: Pick<Services, 'config' | 'log'>): void {
  guard(services.log, 'app', () => {
    const file = join(services.config.USER_DATA, 'last-crash.json');
    if (!existsSync(file)) return;
    const { at, code, signal } = readCrashNote(file);
    const end = `code=${code ?? '?'}${signal ? ` signal=${signal}` : ''}`;
    services.log.log('app', `⚠️ 前回アプリが異常終了していました（${at || '時刻不明'} / ${end}）`);
    // A virus scanner may still hold it, for the server starts anew at once.
    rmSync(file, { recursive: true, maxRetries: 5, retryDelay: 50 });
  });
}

function readCrashNote(file: string): { at?: unknown; code?: unknown; signal?: unknown } {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) ?? {};
  } catch {
    return {};
  }
}

/** Files that hardly any change of the program leaves alone. */
const TELLING_FILES = [
  'src/server/index.ts',
  'src/server/services.ts',
  'src/server/database/index.ts',
  'src/server/http/gate.ts',
  'src/server/http/realtime.ts',
];

/** Tells whoever reads a problem report how old the code is that really ran. */
export function logCodeAge(services: Pick<Services, 'config' | 'log'>): void {
  let newest: { file: string; at: Date } | null = null;
  for (const file of TELLING_FILES) {
    try {
      const at = statSync(join(services.config.PROGRAM_DIR, file)).mtime;
      if (!newest || at > newest.at) newest = { file, at };
    } catch {
      // Not every build has every file.
    }
  }
  services.log.log('app', `コード最終更新: ${newest ? `${newest.file} ${newest.at.toISOString()}` : '不明'}`);
}

/** Ends the process: a server that nobody can reach would leave the shell waiting for it. */
export function endUnheard(services: Pick<Services, 'config' | 'health' | 'log'>, error: unknown): Promise<never> {
  const port = services.config.HTTP_PORT;
  const { code, message } = error as NodeJS.ErrnoException;
  services.health.healthCountError(code);
  services.log.error('net', `listen :${port} 失敗 code=${code ?? 'unknown'}: ${message}`);
  if (code === 'EADDRINUSE') {
    return endWithReason(
      `別のプログラムがポート${port}を使っているため起動できません。ほかのソフトを閉じるか、パソコンを再起動してから、もう一度起動してください。`,
    );
  }
  // Windows sets ranges of ports aside for its virtual machines, other ones with each start of the PC.
  if (code === 'EACCES' && process.platform === 'win32') {
    return endWithReason(
      `Windows がポート${port}を予約しているため起動できません。パソコンを再起動すると使えるようになります。`,
    );
  }
  return endWithReason(`ポート ${port} を開けません: ${message}`);
}
