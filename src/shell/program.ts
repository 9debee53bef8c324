import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { createBrowserDesktop } from './desktop/browser-desktop.ts';
import type { Desktop } from './desktop/desktop.ts';
import { system } from './desktop/system.ts';
import { takeInstanceLock } from './instance-lock.ts';
import { createShell } from './shell.ts';
import { createSignIn, signInLink } from './sign-in.ts';

interface ProgramStart {
  serverUrl: string;
  userDataDir: string;
  /** A sign-in link can be among them. */
  args: string[];
}

/** Becomes the one running program of this user-data folder, or hands its arguments to the one that is there. */
export async function runProgram({ serverUrl, userDataDir, args }: ProgramStart): Promise<void> {
  // Once nobody reads what we print, each line would be an uncaught error, which prints the next one.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});

  const signIn = createSignIn(userDataDir);
  // Not from `args`: practice puts a link there at each start, and would start anew for ever.
  const link = signInLink(process.argv);
  if (link && system.linkStartsApart) {
    // Whoever closed the console window would end the program. The token goes on in its file alone, where one that runs
    // as administrator finds it too.
    await signIn.saveTokenFromUrl(link);
    restart();
    process.exit();
  }

  const programDir = join(import.meta.dirname, '..', '..');
  const shell = createShell({
    desktop: await openDesktop(userDataDir),
    serverUrl,
    serverFile: join(programDir, 'src', 'server', 'start.js'),
    programDir,
    userDataDir,
    systemLocale: () => navigator.language,
    exit: process.exit,
    restart,
  });
  if (!(await takeInstanceLock(userDataDir, args, shell.onSecondStart))) process.exit();

  // A fault in the window's logic must not take a running game and its live along.
  process.on('uncaughtException', (error) => {
    console.error(error);
    shell.sendFileLog('crash', `shell: ${error.stack}`);
  });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => shell.gracefulQuit());
  shell.start(args);
  if (system.linkStartsApart) signIn.onChange(shell.onTokenFile);
  // Started by a sign-in link, the program begins with the same file as this time.
  system.registerScheme([process.execPath, process.argv[1] ?? '']).catch((error: Error) => {
    console.warn('[sign-in] the system does not know the sign-in links:', error.message);
  });
}

/** Electron starts this with windows of its own. Everywhere else there is no such module. */
async function openDesktop(userDataDir: string): Promise<Desktop> {
  if (!process.versions.electron) return createBrowserDesktop(userDataDir);
  const { createElectronDesktop } = await import('./desktop/electron-desktop.ts');
  return createElectronDesktop();
}

function restart() {
  // Without the arguments: a sign-in link among them would bring back the account of that time.
  const next = spawn(process.execPath, [process.argv[1] ?? ''], { detached: true, stdio: 'ignore', windowsHide: true });
  next.on('error', () => {});
  if (next.pid === undefined) throw new Error(`${process.execPath} does not start`);
  next.unref();
}
