import { type ChildProcess, fork } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const ROOT = join(import.meta.dirname, '..');
const SERVER = join(ROOT, 'src', 'server', 'start.js');

export interface TestServer {
  url: string;
  port: number;
  userData: string;
  process: ChildProcess;
  /** What the process has printed so far. */
  output(): string;
  /** All session logs of the folder, oldest first. */
  sessionLog(): string;
  /** Ends the process in order; resolves with its exit code. */
  stop(): Promise<number | null>;
}

interface TestServerOptions {
  /** Default: a new folder, removed by `cleanUp`. */
  userData?: string;
  port?: number;
  /** Default: signed in. Empty: signed out. */
  token?: string;
  /** What the process runs. Default: the server alone. */
  program?: string;
  /** It leads a process group, as what a terminal starts. */
  detached?: boolean;
  env?: NodeJS.ProcessEnv;
}

/** Starts a real server process as the shell does and waits until it is ready. */
export async function startTestServer(options: TestServerOptions = {}): Promise<TestServer> {
  const server = await launchTestServer(options);
  await Promise.race([
    once(server.process, 'message'),
    once(server.process, 'exit').then(() => {
      throw new Error(`the server ended before it was ready:\n${server.output()}`);
    }),
  ]);
  return server;
}

/** The same without waiting, for starts that are meant to fail. */
export async function launchTestServer(options: TestServerOptions = {}): Promise<TestServer> {
  const port = options.port ?? (await freePort());
  const userData = options.userData ?? testFolder();
  const child = fork(options.program ?? SERVER, {
    cwd: userData,
    silent: true,
    detached: options.detached ?? false,
    env: {
      ...process.env,
      // A test never reaches the real member site.
      QVR_SITE_URL: 'http://127.0.0.1:9',
      AUTH_TOKEN: options.token ?? 'test-token',
      // Each folder is new; without this, each server would translate the whole program anew.
      NODE_COMPILE_CACHE: join(ROOT, 'node_modules', '.cache', 'compile'),
      ...options.env,
      USER_DATA: userData,
      QVR_PORT: String(port),
    },
  });
  let output = '';
  child.stdout?.on('data', (text) => {
    output += text;
  });
  child.stderr?.on('data', (text) => {
    output += text;
  });
  running.add(child);
  child.once('exit', () => running.delete(child));

  return {
    url: `http://localhost:${port}`,
    port,
    userData,
    process: child,
    output: () => output,
    sessionLog() {
      const folder = join(userData, 'logs');
      const files = readdirSync(folder).sort();
      return files.map((name) => readFileSync(join(folder, name), 'utf8')).join('');
    },
    async stop() {
      if (child.exitCode !== null || child.signalCode !== null) return child.exitCode;
      const exit = once(child, 'exit');
      if (child.connected) child.send({ type: 'shutdown' });
      else child.kill('SIGTERM');
      const [code] = await exit;
      return code;
    },
  };
}

const running = new Set<ChildProcess>();
const folders = new Set<string>();

export function testFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'plumivo-test-'));
  folders.add(folder);
  return folder;
}

const neighbours: { close(): unknown }[] = [];

/** What a server has spoken with. `cleanUp` closes it when the servers have ended. */
export function closeLater(...things: { close(): unknown }[]): void {
  neighbours.push(...things);
}

/** Call after each test: ends what still runs and removes the folders. */
export async function cleanUp(): Promise<void> {
  for (const child of running) {
    const exit = once(child, 'exit');
    child.kill('SIGKILL');
    await exit;
  }
  for (const one of neighbours.splice(0)) await one.close();
  for (const folder of folders) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  folders.clear();
}

/**
 * A port for a server that starts in a moment. The system gives none of these to anybody who asks for just any port, as
 * the other tests do all the time, so nobody takes it until then.
 */
export async function freePort(): Promise<number> {
  const port = randomInt(10_000, 25_000);
  const probe = createServer();
  try {
    await once(probe.listen(port, '127.0.0.1'), 'listening');
  } catch {
    return freePort();
  }
  await once(probe.close(), 'close');
  return port;
}
