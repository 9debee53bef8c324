import type { Server } from 'node:http';
import { createServer, type Server as SocketServer } from 'node:net';

/**
 * Listens on the loopback addresses, IPv4 and IPv6, and on nothing else: one HTTP server, with a second door that
 * hands its connections over. Fails when either is taken, for "localhost" in a window may mean the other program.
 */
export async function listenOnLoopback(server: Server, port: number): Promise<void> {
  await listening(server, port, '127.0.0.1');
  const secondDoor = createServer((socket) => server.emit('connection', socket));
  try {
    await listening(secondDoor, port, '::1');
  } catch (error) {
    if (noSuchAddress(error)) return;
    server.close();
    throw error;
  }
  server.once('close', () => secondDoor.close());
}

function listening(server: SocketServer, port: number, host: string): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, host, () => {
      server.off('error', reject);
      resolve();
    });
  });
}

/** This machine has no IPv6. */
function noSuchAddress(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException;
  return code === 'EADDRNOTAVAIL' || code === 'EAFNOSUPPORT';
}
