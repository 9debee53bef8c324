import { createServer } from 'node:net';

/** Waits until the server answers, whatever it says. By default that is tried for about 15 s. */
export async function waitForServer(serverUrl: string, retries = 30, intervalMs = 500): Promise<void> {
  for (let triesLeft = retries; ; triesLeft--) {
    try {
      const answer = await fetch(serverUrl, { redirect: 'manual', signal: AbortSignal.timeout(5_000) });
      await answer.body?.cancel();
      return;
    } catch {
      if (!triesLeft) throw new Error('サーバーが起動しませんでした');
      await pause(intervalMs);
    }
  }
}

/**
 * Waits until nobody holds the server's port. When the shell was killed, its server lives on until every world is
 * saved, and a new one beside it would fight with it for the port, the database and the game.
 */
export async function waitForFreePort(serverUrl: string, limitMs: number): Promise<void> {
  const port = Number(new URL(serverUrl).port);
  const end = Date.now() + limitMs;
  if (await isFree(port)) return;
  console.warn(`[shell] port ${port} is taken, waiting for it`);
  while (Date.now() < end && !(await isFree(port))) await pause(250);
}

/** Found out by taking it: where nobody listens, Windows lets a connection wait for a second or two. */
function isFree(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const probe = createServer();
    probe.once('error', () => resolve(false));
    probe.listen(port, '127.0.0.1', () => probe.close(() => resolve(true)));
  });
}

function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
