import { randomUUID } from 'node:crypto';
import { renameSync, rmSync, writeFileSync } from 'node:fs';

/**
 * Writes a file beside the old one and puts it in its place. A reader, a crash or a power cut finds the old text or
 * the new one, never half of it. When it fails, the old file stays and nothing is left beside it.
 */
export function replaceFile(path: string, data: string | Uint8Array): void {
  const draft = `${path}.${randomUUID()}.tmp`;
  try {
    writeFileSync(draft, data, { flush: true });
    rename(draft, path);
  } catch (error) {
    rmSync(draft, { force: true });
    throw error;
  }
}

/** On Windows a virus scanner holds a new file for a moment, and the rename is refused until it lets go. */
export function rename(from: string, to: string) {
  for (let triesLeft = 10; ; triesLeft--) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (process.platform !== 'win32' || !triesLeft || !isLocked(error)) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20);
    }
  }
}

/** Whether a step has failed because another program holds the file. */
export function isLocked(error: unknown): boolean {
  return ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '');
}
