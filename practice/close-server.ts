import { once } from 'node:events';
import type { Server } from 'node:http';

/** Ends a stand-in's web server at once, whoever still waits for an answer. */
export async function closeServer(server: Server): Promise<void> {
  const closed = once(server, 'close');
  server.close();
  server.closeAllConnections();
  await closed;
}
