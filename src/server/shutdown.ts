/** The ordered end of the server. It runs once, and nothing that fails in it keeps the process alive. */
export interface Shutdown {
  gracefulShutdown(): Promise<void>;
}

export interface LastSteps {
  /** Run one after the other, each waited for. */
  inOrder: (() => unknown)[];
  /** Run right before the exit, also when a signal ends the process; nothing is waited for. */
  atExit: (() => void)[];
}
