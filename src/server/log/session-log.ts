import { mkdirSync } from 'node:fs';
import { readdir, stat, unlink } from 'node:fs/promises';
import { join } from 'node:path';
import { errorText } from '../../common/error-text.ts';
import { type LevelTag, logLine, SESSION_FILE, sessionFileName } from '../../common/log-line.ts';
import { textOf } from '../../rules/text.ts';
import { openAppendQueue } from './append-queue.ts';

/**
 * The written record of one server start. No operation ever throws, waits or tells its caller of a failure;
 * before `init` and after a failed one, everything is a silent no-op.
 */
export interface SessionLog {
  /** Opens this start's file in the folder `logs` and deletes files older than a week. */
  init(userDataDir: string): void;
  /** From now on the value is written as "***". Values under 4 characters are left alone. */
  addSecret(value: unknown): void;
  /** The text as it is written: without those values. */
  masked(text: string): string;
  log(category: LogCategory, message: unknown): void;
  warn(category: LogCategory, message: unknown): void;
  error(category: LogCategory, message: unknown): void;
  /** Written only while `QVR_LOG_DEBUG` is "1". */
  debug(category: LogCategory, message: unknown): void;
  cleanupOldLogs(): Promise<void>;
  /** Paths of the newest session logs, newest first, the current one included. */
  getRecentSessionFiles(count: number): Promise<string[]>;
}

export type LogCategory =
  | 'app'
  | 'crash'
  | 'health'
  | 'ui'
  | 'rcon'
  | 'mc'
  | 'net'
  | 'updater'
  | 'tts'
  | 'config'
  | 'tiktok'
  | 'youtube'
  | 'kick'
  | 'twitch'
  | 'live'
  | 'gift'
  | 'trigger'
  | 'effects'
  | 'roulette'
  | 'multiplier'
  | 'metrics'
  | 'sync'
  | 'hydrate'
  | 'migrate'
  | 'initial-sets'
  | 'catalog'
  | 'gift-merge'
  | 'gift-picker'
  | 'web-editor'
  | 'web-exec'
  | 'web-relay'
  | 'overlay-relay'
  | 'game'
  | 'mod';

const RETENTION_DAYS = 7;

export function createSessionLog(): SessionLog {
  const secrets = new Set<string>();
  let folder = '';
  let append: ((line: string) => void) | null = null;

  function write(tag: LevelTag, category: LogCategory, message: unknown) {
    if (!append) return;
    append(logLine(new Date(), tag, category, log.masked(textOf(message))));
  }

  /** Paths of the session logs, oldest first; none when the folder can't be read. */
  async function sessionFiles(): Promise<string[]> {
    const names = await readdir(folder).catch(() => []);
    const sessions = names.filter((name) => SESSION_FILE.test(name)).sort();
    return sessions.map((name) => join(folder, name));
  }

  const log: SessionLog = {
    init(userDataDir) {
      try {
        folder = join(userDataDir, 'logs');
        mkdirSync(folder, { recursive: true });
        append = openAppendQueue(join(folder, sessionFileName(new Date())));
        log.log('app', `ログ開始 pid=${process.pid}`);
        void log.cleanupOldLogs();
      } catch (error) {
        console.warn('[logger] 初期化に失敗:', errorText(error));
      }
    },
    addSecret(value) {
      const secret = textOf(value ?? '');
      if (secret.length >= 4) secrets.add(secret);
    },
    masked: (text) => [...secrets].reduce((masked, secret) => masked.replaceAll(secret, '***'), text),
    log: (category, message) => write('', category, message),
    warn: (category, message) => write('[WARN] ', category, message),
    error: (category, message) => write('[ERROR] ', category, message),
    debug(category, message) {
      if (process.env.QVR_LOG_DEBUG === '1') write('[DEBUG] ', category, message);
    },
    async cleanupOldLogs() {
      const limit = Date.now() - RETENTION_DAYS * 24 * 60 * 60 * 1000;
      for (const path of await sessionFiles()) {
        try {
          if ((await stat(path)).mtimeMs < limit) await unlink(path);
        } catch {
          // Another program holds it; the next start tries again.
        }
      }
    },
    async getRecentSessionFiles(count) {
      return (await sessionFiles()).reverse().slice(0, count);
    },
  };
  return log;
}
