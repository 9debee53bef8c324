import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { system } from './desktop/system.ts';

const HAND_OVER_MS = 5_000;

/**
 * Makes this process the one running program of a user-data folder. If there is one already, that one is told of this
 * start's arguments, and the answer is false.
 */
export async function takeInstanceLock(
  userDataDir: string,
  args: string[],
  onSecondStart: (args: string[]) => void,
): Promise<boolean> {
  const name = createHash('sha256').update(userDataDir).digest('hex').slice(0, 16);
  const address = system.lockAddress(`plumivo-${name}`);
  const lock = createServer(async (caller) => onSecondStart((await text(caller)).split('\0')));
  for (;;) {
    try {
      await once(lock.listen(address), 'listening');
      return true;
    } catch (error) {
      // A system without such a lock can still run the program.
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') return true;
    }
    const call = connect(address);
    call.setTimeout(HAND_OVER_MS, () => call.destroy());
    call.end(args.join('\0'));
    try {
      await once(call, 'close');
      return false;
    } catch {
      // It has ended at this moment.
    }
  }
}
