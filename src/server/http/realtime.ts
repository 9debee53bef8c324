import type { Socket } from 'socket.io';

/** The realtime channel to the editor and the overlays, on the same port as the pages. */
export interface Realtime {
  /** Sends an event to everybody in the room; with nobody there it is gone. */
  send(room: Room, event: string, payload: unknown): void;
  /** Calls back for every admitted connection, after it has joined its rooms. */
  onConnection(listener: (connection: Connection) => void): void;
  /** The open connections of the streamer's own pages. */
  signedIn(): Connection[];
}

/** `streamer:<id>`: the account's pages and all overlays. `mc`: the streamer's own pages, never an overlay. */
export type Room = `streamer:${number}` | 'mc';

export interface Connection {
  socket: Socket;
  /** A browser source without a login: it may watch, and set nothing off. */
  overlayOnly: boolean;
  /** The account of a signed-in page; null for an overlay. */
  streamerId: number | null;
}
