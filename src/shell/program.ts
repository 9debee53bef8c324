import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { createShell } from './shell.ts';

/** Becomes the one running program of this user-data folder, or hands its arguments to the one that is there. */
export async function runProgram(serverUrl: string): Promise<void> {
  const programDir = join(import.meta.dirname, '..', '..');
  const userDataDir = resolve(process.env.USER_DATA || defaultUserDataDir());
  mkdirSync(userDataDir, { recursive: true });
  const shell = createShell({
    desktop: createBrowserDesktop(userDataDir),
    serverUrl,
    serverFile: join(programDir, 'src', 'server', 'start.ts'),
    programDir,
    userDataDir,
    systemLocale,
    exit: process.exit,
  });
  if (!(await takeInstanceLock(userDataDir, shell.onSecondStart))) process.exit();

  // A fault in the window's logic must not take a running game and its live along.
  process.on('uncaughtException', (error) => {
    console.error(error);
    shell.sendFileLog('crash', `shell: ${error.stack}`);
  });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => shell.gracefulQuit());
  // Started by a sign-in link, the program begins with the same file as this time.
  registerScheme([process.execPath, process.argv[1] ?? '']);
  shell.start(process.argv.slice(2));
}

function defaultUserDataDir(): string {
  if (process.platform === 'win32') return join(process.env.APPDATA ?? homedir(), 'Plumivo');
  return join(homedir(), '.config', 'plumivo');
}
