/**
 * A browser lets the timers of a tab that is out of sight go off once a minute, and during a live the game stands in front
 * of it. A worker's timers are left alone.
 */

const TIMERS = 'onmessage = ({ data: [id, ms] }) => setTimeout(postMessage, ms, id)';
/** A longer timer goes off at once. */
const LONGEST_MS = 2 ** 31 - 1;

const waiting = new Map<number, () => void>();
let lastId = 0;
let worker: Worker | null = null;

export function wait(wished: number): Promise<void> {
  worker ??= startWorker();
  const id = ++lastId;
  const ms = Math.min(wished, LONGEST_MS);
  worker.postMessage([id, ms]);
  return new Promise((resolve) => {
    waiting.set(id, resolve);
    // Late is better than never, should the browser have refused the worker.
    setTimeout(resolve, ms);
  });
}

function startWorker(): Worker {
  const started = new Worker(URL.createObjectURL(new Blob([TIMERS], { type: 'text/javascript' })));
  started.onmessage = ({ data: id }: MessageEvent<number>) => {
    waiting.get(id)?.();
    waiting.delete(id);
  };
  return started;
}
