import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { system } from './desktop/system.ts';

/** A program that ends saves its worlds first. */
const LONGEST_END_MS = 30_000;

/**
 * Makes this process the one running program of a user-data folder. If there is one already, that one is told of this
 * start's arguments, and the answer is false. If that one is about to end, this one waits for its place.
 *
 * On Windows one that runs as administrator refuses an ordinary start, which waits for its place too, and then ends.
 */
export async function takeInstanceLock(
  userDataDir: string,
  args: string[],
  /** False when this process is about to end. */
  onSecondStart: (args: string[]) => boolean,
): Promise<boolean> {
  const name = createHash('sha256').update(userDataDir).digest('hex').slice(0, 16);
  const path = system.lockAddress(`plumivo-${name}`);
  const lock = createServer((caller) => {
    caller.on('error', () => {});
    // Without an answer the caller waits until this process has gone.
    caller.once('data', (data) => onSecondStart(JSON.parse(String(data))) && caller.end('heard'));
  });
  const tooLate = AbortSignal.timeout(LONGEST_END_MS);
  while (!tooLate.aborted) {
    try {
      await once(lock.listen(path), 'listening');
      return true;
    } catch (error) {
      // A system without such a lock can still run the program.
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') return true;
    }
    const call = connect({ path, signal: tooLate });
    call.write(JSON.stringify(args));
    if (await text(call).catch(() => '')) return false;
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  return false;
}
