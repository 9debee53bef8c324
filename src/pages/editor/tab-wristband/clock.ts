/**
 * A browser lets the timers of a tab that is out of sight go off once a minute, and during a live the game stands in front
 * of it. A worker's timers are left alone.
 */

const TIMERS = 'onmessage = ({ data: [id, ms] }) => setTimeout(postMessage, ms, id)';
/** A longer timer goes off at once. */
const LONGEST_MS = 2 ** 31 - 1;

export function createClock(): (ms: number) => Promise<void> {
  const worker = new Worker(URL.createObjectURL(new Blob([TIMERS], { type: 'text/javascript' })));
  const waiting = new Map<number, () => void>();
  let lastId = 0;
  worker.onmessage = ({ data: id }: MessageEvent<number>) => {
    waiting.get(id)?.();
    waiting.delete(id);
  };
  return (wished) =>
    new Promise((resolve) => {
      const ms = Math.min(wished, LONGEST_MS);
      waiting.set(++lastId, resolve);
      worker.postMessage([lastId, ms]);
      // Late is better than never, should the browser have refused the worker.
      setTimeout(resolve, ms);
    });
}
