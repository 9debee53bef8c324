import { sleep } from './sleep.ts';

/** How long the runs of rules together may keep the event loop from everything else. */
const LONGEST_TURN_MS = 10;

/**
 * Lets thousands of steps that wait for nothing run without holding up the stream. Await the result between two steps:
 * when the runs have used up their turn, the caller goes on in a later one, after those who wait already. Null while
 * there is time left.
 */
export function createTurns(): () => Promise<void> | null {
  const waiting: (() => void)[] = [];
  /** When the present turn began; null between turns. */
  let since: number | null = null;

  function begin() {
    since = performance.now();
    setImmediate(() => {
      since = null;
      const next = waiting.shift();
      if (!next) return;
      begin();
      next();
    });
  }

  return () => {
    if (since === null) begin();
    else if (performance.now() - since >= LONGEST_TURN_MS) return new Promise((resolve) => waiting.push(resolve));
    return null;
  };
}

/** Runs rounds one after the other. The pause stands between them, not after the last. */
export type Repeat = (
  times: number,
  intervalMs: number,
  round: (isFirst: boolean) => Promise<unknown>,
) => Promise<void>;

export function createRepeat(nextTurn = createTurns()): Repeat {
  return async (times, intervalMs, round) => {
    for (let n = 1; n <= times; n++) {
      await round(n === 1);
      if (n < times && intervalMs > 0) await sleep(intervalMs);
      else await nextTurn();
    }
  };
}
