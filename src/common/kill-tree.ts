import { type ChildProcess, execFile } from 'node:child_process';

/**
 * Ends a child and everything that it has started, at once and without asking. `done` comes when that has been
 * carried out, whatever came of it; the child's own "exit" may follow a moment later.
 *
 * Off Windows the tree is a process group: start the child `detached`, so that it leads one, and nothing below it,
 * or that part gets away.
 */
export function killProcessTree(child: ChildProcess | null, done: () => void = () => {}): void {
  // The system gives the number of an ended process to the next program, which may be the streaming software.
  if (!child?.pid || hasEnded(child)) {
    done();
    return;
  }
  if (process.platform === 'win32') {
    const tree = ['/PID', String(child.pid), '/T', '/F'];
    execFile('taskkill.exe', tree, { windowsHide: true, timeout: 10_000 }, endChild);
    return;
  }
  try {
    process.kill(-child.pid, 'SIGKILL');
  } catch {
    // The process leads no group of its own.
  }
  endChild();

  function endChild() {
    child?.kill('SIGKILL');
    done();
  }
}

export function hasEnded(child: ChildProcess): boolean {
  return child.exitCode !== null || child.signalCode !== null;
}
