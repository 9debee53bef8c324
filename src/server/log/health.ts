/** Counts what goes wrong and writes it into the session log: one line for a bad minute, silence for good ones. */
export interface Health {
  /** Counts an error by its code; none counts as "unknown". */
  healthCountError(code: string | undefined): void;
  /** Counts one question for the players online on the Minecraft server. */
  healthCountRconList(ok: boolean): void;
  /** Writes a line when the scope ("MC", "tiktok:<user>") is in another state than last time. */
  logStateTransition(scope: string, state: string): void;
  /** Closes one minute. */
  emitHealthSummary(): void;
}
