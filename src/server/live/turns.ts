import { COMMANDS_SENT_MS } from '../lib/sleep.ts';

/** How long the runs of rules together may keep the event loop from everything else. */
const LONGEST_TURN_MS = 10;

/**
 * Lets thousands of steps that wait for nothing run without holding up the stream. Await the result between two steps:
 * when the runs have used up their turn, the caller goes on in a later one, after those who wait already.
 */
export function createTurns(): () => Promise<void> {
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

  return async () => {
    if (since === null) begin();
    else if (performance.now() - since >= LONGEST_TURN_MS) await new Promise<void>((resolve) => waiting.push(resolve));
  };
}

/**
 * For what follows an event and nobody waits for: it begins once the event's commands have reached the game. A platform
 * sends many gifts in one message, so what follows them runs in order, one gift in each turn of the event loop.
 */
export function createAftermath(): (work: () => void) => void {
  const waiting: (() => void)[] = [];
  let isRunning = false;

  function runNext() {
    const work = waiting.shift();
    isRunning = work !== undefined;
    if (!work) return;
    // Before the work, so that one that fails doesn't hold up the others.
    setImmediate(runNext);
    work();
  }

  return (work) => {
    setTimeout(() => {
      waiting.push(work);
      if (!isRunning) runNext();
    }, COMMANDS_SENT_MS);
  };
}
