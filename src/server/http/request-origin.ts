import type { IncomingHttpHeaders } from 'node:http';

/**
 * `own`: one of our pages, an address that the streamer typed, or a program that is no browser. `link`: a page from
 * elsewhere opens ours in a window of its own, which is harmless for a page and not for an action. `foreign`: the
 * rest.
 */
export type RequestOrigin = 'own' | 'link' | 'foreign';

/**
 * Tells who is behind a request. The device token signs in every request that reaches the server, so a web page
 * open in any browser on this machine could otherwise post a form to localhost and act as the streamer. A browser
 * gives such pages away in headers that they can't change.
 */
export function requestOrigin(headers: IncomingHttpHeaders, port: number): RequestOrigin {
  if (!namesThisServer(headers, port)) return 'foreign';
  if (headers.origin !== undefined && headers.origin.toLowerCase() !== `http://${headers.host?.toLowerCase()}`) {
    return 'foreign';
  }
  // "same-site" is another port of localhost: another program.
  const site = headers['sec-fetch-site'];
  if (site !== 'cross-site' && site !== 'same-site') return 'own';
  return headers['sec-fetch-dest'] === 'document' ? 'link' : 'foreign';
}

/** Any domain can be made to lead to this machine. Its pages could then read ours. */
export function namesThisServer({ host }: IncomingHttpHeaders, port: number): boolean {
  return ['localhost', '127.0.0.1', '[::1]'].some((name) => host?.toLowerCase() === `${name}:${port}`);
}
