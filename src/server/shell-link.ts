import type { PavlokStatus, ServerToShell } from '../common/process-messages.ts';

/** The message channel to the shell that started the server. Without a shell, sending does nothing. */
export interface ShellLink {
  readonly connected: boolean;
  /** False when there is no channel or it takes nothing any more. */
  send(message: ServerToShell | 'ready'): boolean;
  /** Sends a question and waits for the answer of the same `id`; undefined when none came in time. */
  ask(message: ServerToShell & { id: string }, timeLimitMs: number): Promise<unknown>;
  /** The last that the shell reported of the wristband. */
  readonly pavlokStatus: PavlokStatus;
  /** An update that the shell has downloaded and that waits for the streamer's word. */
  readonly pendingUpdate: { version: string } | null;
}
