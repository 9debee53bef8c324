import { io, type Socket } from 'socket.io-client';
import { fetch } from './fetch.ts';

/** What the streamer's own pages do, once the server has let them in. */
export interface OwnPage {
  /** With a body it is a POST. */
  ask(path: string, body?: object): Promise<Response>;
  connect(): Socket;
}

export async function signIn(url: string): Promise<OwnPage> {
  const answer = await fetch(url);
  const cookie = answer.headers.get('set-cookie')?.split(';')[0] ?? '';
  return {
    ask(path, body) {
      const headers = { cookie, 'content-type': 'application/json' };
      const request = body ? { method: 'POST', headers, body: JSON.stringify(body) } : { headers };
      return fetch(`${url}/api/${path}`, request);
    },
    connect: () => io(url, { extraHeaders: { cookie }, transports: ['websocket'] }),
  };
}
