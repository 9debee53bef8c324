/**
 * For what a test itself asks a server: each request has a connection of its own. A server closes one that rests for 5 s,
 * and a request that goes out at that moment fails.
 */
export function fetch(address: string | URL, request?: RequestInit): Promise<Response> {
  const headers = new Headers(request?.headers);
  headers.set('connection', 'close');
  return globalThis.fetch(address, { ...request, headers });
}
