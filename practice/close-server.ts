import { once } from 'node:events';
import type { Server } from 'node:http';

/**
 * How a stand-in's web server is created. On a busy machine, or while a test waits for a program without looking at anything
 * else, a connection that the server has closed for its long rest would be taken for an open one, and the request fail.
 */
export const KEEPS_CONNECTIONS = { keepAliveTimeout: 0 };

/** Ends a stand-in's web server at once, whoever still waits for an answer. */
export async function closeServer(server: Server): Promise<void> {
  const closed = once(server, 'close');
  server.close();
  server.closeAllConnections();
  await closed;
}
