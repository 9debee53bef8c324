import type { EventEmitter } from 'node:events';

/**
 * One connection to one broadcast, whatever the platform. It serves one attempt: a reconnect makes a new one.
 *
 * It emits, each with one value:
 * - "chat", "like", "follow", "gift", "subscribe", "share", "member": the platform's own record, for `v3ToFlat`;
 * - "heard" when the platform has sent anything at all, "reopened" when a lost line is open again without a new connect;
 * - "disconnected" when the line has closed, "streamEnd" when the broadcast is over, which "disconnected" may follow;
 * - "error": what went wrong while the connection goes on.
 */
export interface LiveConnection extends Pick<EventEmitter, 'on'> {
  /** Only false says that the account isn't live; null and a failure say nothing. */
  fetchIsLive(): Promise<boolean | null>;
  /**
   * Fails with an error whose class tells the cause. Events begin one turn of the event loop after it has resolved:
   * who subscribes before waiting for anything else misses none.
   */
  connect(): Promise<void>;
  /** Closes it, whatever state it was in. Never fails. */
  disconnect(): Promise<void>;
  /**
   * Passes on a follow that only the member site hears of, as Kick's are. `who`: as it sends it, with the fields of
   * `Who`. False when it doesn't name the viewer: then no rule may run.
   */
  injectFollow?(who: unknown): boolean;
  /** The room that is live, after `connect`. Only TikTok has rooms. */
  readonly roomId?: string;
}
