import { constants, fstatSync, openSync, write, writeSync } from 'node:fs';

/** How long a line waits for others, so that a storm of events costs few writes. */
const GATHER_MS = 20;

/** So many characters wait only when the disk hangs. Lines that come then are dropped, or they would fill the memory. */
const MAX_WAITING = 32_000_000;

/**
 * Opens a file and returns the way to append lines to it: in order, and without the caller ever waiting. Whatever a
 * write can't store is lost in silence.
 *
 * Lines left when the process ends are written in its 'exit' event. Nobody can tell then whether the batch under way
 * has reached the file, or will reach it yet. So each batch has its own place in the file, and that one is written
 * there again: same bytes, same place. This is why the file isn't opened in append mode.
 */
export function openAppendQueue(path: string): (line: string) => void {
  const file = openSync(path, constants.O_WRONLY | constants.O_CREAT);
  let waiting: string[] = [];
  let waitingLength = 0;
  let busy = false;
  let underWay: { bytes: Buffer; at: number } | null = null;

  function takeWaiting(): Buffer {
    const bytes = Buffer.from(waiting.join(''));
    waiting = [];
    waitingLength = 0;
    return bytes;
  }

  /** Asked for each batch: the shell may have added a line of its own. */
  const fileEnd = () => fstatSync(file).size;

  function writeSoon() {
    busy = true;
    setTimeout(writeBatch, GATHER_MS).unref();
  }

  function writeBatch() {
    const bytes = takeWaiting();
    try {
      underWay = { bytes, at: fileEnd() };
      write(file, bytes, 0, bytes.length, underWay.at, written);
    } catch {
      written();
    }
  }

  function written() {
    underWay = null;
    busy = false;
    if (waiting.length > 0) writeSoon();
  }

  process.once('exit', () => {
    try {
      const at = underWay?.at ?? fileEnd();
      const bytes = Buffer.concat([underWay?.bytes ?? Buffer.alloc(0), takeWaiting()]);
      writeSync(file, bytes, 0, bytes.length, at);
    } catch {
      // The lines are lost; the exit code must not change for that.
    }
  });

  return (line) => {
    if (waitingLength > MAX_WAITING) return;
    waiting.push(line);
    waitingLength += line.length;
    if (!busy) writeSoon();
  };
}
