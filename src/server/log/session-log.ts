/**
 * The written record of one server start. No operation ever throws, waits or tells its caller of a failure;
 * before `init` and after a failed one, everything is a silent no-op.
 */
export interface SessionLog {
  /** Opens this start's file in the folder `logs` and deletes files older than a week. */
  init(userDataDir: string): void;
  /** From now on the value is written as "***". Values under 4 characters are left alone. */
  addSecret(value: unknown): void;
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
