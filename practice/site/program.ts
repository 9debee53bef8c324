import type { Server, Socket } from 'socket.io';

/** Pages are on the realtime line too. */
export function isProgram({ handshake }: Pick<Socket, 'handshake'>): boolean {
  return handshake.auth.role === 'app';
}

/** The streamer's program, while it is there. After a lost line, its former one may hang on for a while. */
export function programOn(realtime: Server): Socket | undefined {
  return [...realtime.sockets.sockets.values()].findLast(isProgram);
}
