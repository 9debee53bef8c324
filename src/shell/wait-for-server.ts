import { once } from 'node:events';

/** Waits until the server answers, whatever it says. False when none of the tries, half a second apart, got there. */
export async function waitForServer(serverUrl: string, retries: number): Promise<boolean> {
  // An import of this module would load `fetch` too, which takes longer than all the rest of the shell.
  const { get } = process.getBuiltinModule('node:http');
  for (let triesLeft = retries; ; triesLeft--) {
    try {
      const [answer] = await once(get(serverUrl, { signal: AbortSignal.timeout(5_000) }), 'response');
      answer.destroy();
      return true;
    } catch {
      if (!triesLeft) return false;
      await new Promise((resolve) => setTimeout(resolve, 500));
    }
  }
}
