import { COMMANDS_SENT_MS } from '../lib/moments.ts';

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
