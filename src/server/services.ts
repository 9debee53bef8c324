import type { Config } from './config.ts';
import type { Database } from './database/index.ts';
import type { Gate } from './http/gate.ts';
import type { Realtime } from './http/realtime.ts';
import type { LocalAccount } from './local-account.ts';
import type { EditorLog } from './log/editor-log.ts';
import type { Emitters } from './log/emitters.ts';
import type { Health } from './log/health.ts';
import type { SessionLog } from './log/session-log.ts';
import type { ShellLink } from './shell-link.ts';
import type { Shutdown } from './shutdown.ts';

export type { LogCategory } from './log/session-log.ts';

/** Everything the server is made of. `index.ts` fills it once; features reach each other only through it. */
export interface Services {
  config: Config;
  log: SessionLog;
  db: Database;
  health: Health;
  editorLog: EditorLog;
  emitters: Emitters;
  account: LocalAccount;
  gate: Gate;
  realtime: Realtime;
  shell: ShellLink;
  shutdown: Shutdown;
}
