import { expect, test } from 'vitest';
import { requestOrigin } from './request-origin.ts';

const host = 'localhost:3000';

test.each([
  ['a program without a browser', { host }, 'own'],
  ['the IPv4 address', { host: '127.0.0.1:3000', origin: 'http://127.0.0.1:3000' }, 'own'],
  ['the IPv6 address', { host: '[::1]:3000', origin: 'http://[::1]:3000' }, 'own'],
  ['letter case', { host: 'LocalHost:3000', origin: 'http://LOCALHOST:3000' }, 'own'],
  ['our own page', { host, origin: 'http://localhost:3000', 'sec-fetch-site': 'same-origin' }, 'own'],
  ['a typed address', { host, 'sec-fetch-site': 'none', 'sec-fetch-dest': 'document' }, 'own'],
  ['a link on another site', { host, 'sec-fetch-site': 'cross-site', 'sec-fetch-dest': 'document' }, 'link'],
  ['no host', {}, 'foreign'],
  ['a domain that leads here', { host: 'evil.example:3000', 'sec-fetch-site': 'same-origin' }, 'foreign'],
  ['a domain that begins like ours', { host: 'localhost:3000.evil.example' }, 'foreign'],
  ['another port as host', { host: 'localhost:3001' }, 'foreign'],
  ['a form on another site', { host, origin: 'https://evil.example', 'sec-fetch-dest': 'document' }, 'foreign'],
  ['a sandboxed page', { host, origin: 'null' }, 'foreign'],
  ['another program on localhost', { host, origin: 'http://localhost:5000' }, 'foreign'],
  ['another name of ours', { host, origin: 'http://127.0.0.1:3000' }, 'foreign'],
  ['an image on another site', { host, 'sec-fetch-site': 'cross-site', 'sec-fetch-dest': 'image' }, 'foreign'],
  ['a frame on another port', { host, 'sec-fetch-site': 'same-site', 'sec-fetch-dest': 'iframe' }, 'foreign'],
])('%s', (_name, headers, origin) => {
  expect(requestOrigin(headers, 3000)).toBe(origin);
});
