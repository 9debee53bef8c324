import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { askWeb } from './ask-web.ts';

const asked: string[] = [];
const servers: Server[] = [];
let url: string;
let other: string;

/** Packed before anybody asks, for the answer has a time limit. */
const BOMB = gzipSync(Buffer.alloc(60_000_000));

/** Answers with its path; "/to/…" leads to the address behind it. */
async function serve(): Promise<string> {
  const server = createServer(({ url = '' }, response) => {
    asked.push(url);
    if (url === '/bomb') response.writeHead(200, { 'content-encoding': 'gzip' }).end(BOMB);
    else if (url.startsWith('/to/')) response.writeHead(302, { location: url.slice('/to/'.length) }).end();
    else response.end(url);
  });
  servers.push(server);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

beforeAll(async () => {
  url = await serve();
  other = await serve();
});
afterAll(() => {
  for (const server of servers) server.close().closeAllConnections();
});

test('a redirect leads on at its own site, and to no program of this machine', async () => {
  expect(await askWeb(`${url}/to//page`)).toBe('/page');
  asked.length = 0;
  for (const place of [`${other}/logout`, other.replace('http:', 'https:'), 'https://localhost/', 'https://[::1]/']) {
    await expect(askWeb(`${url}/to/${place}`)).rejects.toThrow('HTTP 302');
  }
  await expect(askWeb(`${url}/to//page`, { method: 'POST', body: 'x' })).rejects.toThrow('HTTP 302');
  expect(asked.filter((path) => !path.startsWith('/to/'))).toEqual([]);
});

test('a small answer that unpacks to a huge one is given up', async () => {
  await expect(askWeb(`${url}/bomb`)).rejects.toThrow('応答が大きすぎます');
});
