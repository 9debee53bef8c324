import { execFile } from 'node:child_process';
import { win32 } from 'node:path';
import { promisify } from 'node:util';

/** What the machine runs now, whoever has started it. */
export interface RunningPrograms {
  isRunning(files: readonly string[]): Promise<boolean>;
  /** Something was started: the next question looks anew. */
  forget(): void;
}

const LIST_LIMIT_MS = 10_000;
/** Many cards ask at once. */
const GOOD_FOR_MS = 900;
const run = promisify(execFile);

export function createRunningPrograms(): RunningPrograms {
  let list: Promise<string> = Promise.resolve('');
  let listedAt = Number.NEGATIVE_INFINITY;

  return {
    async isRunning(files) {
      if (files.length === 0) return false;
      if (performance.now() - listedAt > GOOD_FOR_MS) {
        listedAt = performance.now();
        // Where there is no list, nothing is known to run.
        list = listPrograms().catch(() => '');
      }
      const running = await list;
      return files.some((file) => running.includes(markOf(file)));
    },
    forget() {
      listedAt = Number.NEGATIVE_INFINITY;
    },
  };
}

/** Windows tells the name alone. Elsewhere a script is known by its path behind the name of its interpreter. */
function markOf(file: string): string {
  return process.platform === 'win32' ? `"${win32.basename(file).toLowerCase()}"` : file;
}

async function listPrograms(): Promise<string> {
  const [program, args] =
    process.platform === 'win32' ? ['tasklist.exe', ['/NH', '/FO', 'CSV']] : ['ps', ['-axwwo', 'args=']];
  const { stdout } = await run(program, args, { windowsHide: true, timeout: LIST_LIMIT_MS, maxBuffer: 50_000_000 });
  return process.platform === 'win32' ? stdout.toLowerCase() : stdout;
}
