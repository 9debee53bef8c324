import type { ServerToShell } from '../../common/process-messages.ts';

/**
 * Ends a server that can't start. The shell shows the reason in its window; with `mayGoBack` it first looks for an earlier
 * version, which may start.
 */
export async function endWithReason(reason: string, mayGoBack = false): Promise<never> {
  console.error(reason);
  const message: ServerToShell = { type: 'start-failed', reason, ...(mayGoBack && { mayGoBack }) };
  // An exit at once could take the message along.
  if (process.connected) await new Promise((sent) => process.send?.(message, undefined, undefined, sent));
  process.exit(1);
}
