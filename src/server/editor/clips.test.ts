/** What the clip editor's frame and the players of recordings ask, at a member site that says what it got. */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type RequestListener, request, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import express from 'express';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fetch } from '../../../test/fetch.ts';
import type { Services } from '../services.ts';
import { createSiteReads } from '../site/site-reads.ts';
import { mountClips } from './clips.ts';

const servers: Server[] = [];
let port: number;
const seen: IncomingMessage[] = [];
const closed = vi.fn();

async function serve(program: RequestListener): Promise<number> {
  const server = createServer(program);
  servers.push(server);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return (server.address() as AddressInfo).port;
}

beforeAll(async () => {
  const site = await serve(async (asked, response) => {
    seen.push(asked);
    const { pathname } = new URL(asked.url ?? '', 'http://site');
    if (pathname.endsWith('/video')) {
      const headers = { 'content-type': 'video/webm', 'content-range': 'bytes 2-4/9', 'accept-ranges': 'bytes' };
      response.writeHead(206, { ...headers, 'content-length': 3, 'x-own': '1' }).end('cde');
    } else if (pathname.endsWith('/moved')) {
      response.writeHead(302, { location: '/api/web/clip/new' }).end();
    } else if (pathname.endsWith('/export')) {
      response.writeHead(409, { 'content-type': 'application/json' }).end(await text(asked));
    } else {
      response.once('close', closed).write('one frame');
      if (pathname.endsWith('/cut')) setTimeout(() => response.destroy(), 50);
    }
  });
  const app = express().use(express.json());
  const services = {
    config: { MEMBER_SITE_URL: `http://127.0.0.1:${site}`, AUTH_TOKEN: 'token' },
    gate: { requireAuth: (_request: unknown, _response: unknown, next: () => void) => next() },
    log: { warn() {} },
  } as unknown as Services;
  services.siteReads = createSiteReads(services);
  mountClips(app, services);
  port = await serve(app);
});
afterAll(() => {
  for (const server of servers) server.close();
});

const ask = (path: string, init: RequestInit = {}) =>
  fetch(`http://127.0.0.1:${port}/api/web/clip${path}`, { redirect: 'manual', ...init });

test('a part of a video comes as the site sends it', async () => {
  const answer = await ask('/video?dir=%E9%8C%B2%20%2F1', { headers: { range: 'bytes=2-4', cookie: 'own=1' } });
  expect([answer.status, await answer.text()]).toEqual([206, 'cde']);
  expect(Object.fromEntries(answer.headers)).toMatchObject({ 'content-range': 'bytes 2-4/9', 'content-length': '3' });
  expect(answer.headers.has('x-own')).toBe(false);
  const { url, headers } = seen.at(-1) as IncomingMessage;
  expect(url).toBe('/api/web/clip/video?dir=%E9%8C%B2%20%2F1');
  expect(headers).toMatchObject({ range: 'bytes=2-4', authorization: 'Bearer token' });
  expect(headers.cookie).toBeUndefined();
});

test('the frame gets redirects and refusals, and what it sends arrives', async () => {
  const moved = await ask('/moved');
  expect([moved.status, moved.headers.get('location')]).toEqual([302, '/api/web/clip/new']);
  const init = { method: 'POST', headers: { 'content-type': 'application/json' }, body: '{"scenes":[1]}' };
  const refused = await ask('/export', init);
  expect([refused.status, await refused.json()]).toEqual([409, { scenes: [1] }]);
});

test('a video that breaks off is never taken for a whole one, and one that nobody watches ends', async () => {
  await expect(ask('/cut').then((answer) => answer.text())).rejects.toThrow('terminated');
  closed.mockClear();
  const watching = new AbortController();
  await ask('/endless', { signal: watching.signal });
  expect(closed).not.toHaveBeenCalled();
  watching.abort();
  await vi.waitFor(() => expect(closed).toHaveBeenCalled());
});

test.each(['/../sets/1', '/%2e%2E/sets/1', '/..%2fsets', '/.%2e%5csets'])('%s leads nowhere', async (path) => {
  const before = seen.length;
  const sent = request({ port, path: `/api/web/clip${path}` }).end();
  const [answer] = await once(sent, 'response');
  expect([answer.resume().statusCode, seen.length]).toEqual([404, before]);
});
