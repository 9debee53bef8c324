import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Answer } from '../../../../practice/answers.ts';
import { type PracticeSite, startPracticeSite } from '../../../../practice/site.ts';
import { readConfig } from '../../config.ts';
import type { Services } from '../../services.ts';
import { createCatalogClient } from './catalog-client.ts';

let site: PracticeSite;
let USER_DATA: string;
beforeEach(async () => {
  site = await startPracticeSite({ token: 'practice-token' });
  USER_DATA = mkdtempSync(join(tmpdir(), 'catalogue-'));
});
afterEach(async () => {
  vi.useRealTimers();
  rmSync(USER_DATA, { recursive: true });
  await site.close();
});

function start(token = site.token) {
  const config = readConfig({ USER_DATA, QVR_SITE_URL: site.url, AUTH_TOKEN: token });
  return createCatalogClient({ config, log: { log() {} } } as unknown as Services);
}
const file = () => join(USER_DATA, 'master_catalog.json');
const askedVersions = () => site.requests.map(({ query }) => (query as { version: string }).version);

test('the shipped list stands in until the site has given the catalogue', async () => {
  const signedOut = start('');
  const seed = signedOut.getCatalog();
  expect(seed?.gifts['5655']).toMatchObject({ coins: 1 });
  expect(await signedOut.refresh('startup')).toEqual({ ok: false, error: 'not-logged-in' });
  expect(site.requests).toEqual([]);

  const client = start();
  const results = await Promise.all([client.refresh('startup'), client.refresh('connect')]);
  expect(results[0]).toMatchObject({ ok: true, updated: true });
  expect(results[1]).toBe(results[0]);
  expect(askedVersions()).toEqual(['0']);
  const stored = client.getCatalog();
  expect(Object.keys(stored?.gifts ?? {}).length).toBeGreaterThan(Object.keys(seed?.gifts ?? {}).length);
  expect(client.getCatalog()).toBe(stored);

  const before = readFileSync(file(), 'utf8');
  expect(await client.refresh('connect')).toEqual({ ok: true, upToDate: true, version: stored?.version });
  expect(readFileSync(file(), 'utf8')).toBe(before);
});

test('the picker asks at most every ten minutes, but again after a failure', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  const client = start();
  site.answer('/api/catalog', { status: 503 });
  expect(await client.refresh('picker')).toEqual({ ok: false, error: 'http-503' });
  site.answer('/api/catalog', null);
  expect(await client.refresh('picker')).toMatchObject({ updated: true });
  vi.advanceTimersByTime(599_999);
  expect(await client.refresh('picker')).toEqual({ ok: true, skipped: true });
  expect(await client.refresh('manual')).toMatchObject({ upToDate: true });
  vi.advanceTimersByTime(600_000);
  expect(await client.refresh('picker')).toMatchObject({ upToDate: true });
});

test('an answer that is no catalogue changes nothing', async () => {
  const client = start();
  await client.refresh('startup');
  const stored = client.getCatalog();
  const cases: [Answer, string][] = [
    ['cut', 'network'],
    [{ status: 200, html: 'Sign in to this Wi-Fi' }, 'bad-response'],
    [{ status: 200, json: { version: 9, gifts: null } }, 'bad-response'],
    [{ status: 200, json: { version: 9, gifts: {} } }, 'bad-response'],
    [{ status: 200, json: { gifts: { 1: {} } } }, 'bad-response'],
  ];
  for (const [answer, error] of cases) {
    site.answer('/api/catalog', answer);
    expect(await client.refresh('manual')).toEqual({ ok: false, error });
  }
  expect(client.getCatalog()).toBe(stored);
});

test('a damaged copy is asked for as a whole, and a new one is read even when the clock stands still', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  writeFileSync(file(), '{"version": 7, "gif');
  const client = start();
  expect(client.getCatalog()?.version).toBe(0);
  for (const version of ['11', '12']) {
    site.answer('/api/catalog', { status: 200, json: { version, gifts: { 1: {} } } });
    await client.refresh('manual');
    expect(client.getCatalog()).toMatchObject({ version: Number(version), names: {} });
  }
  expect(askedVersions()).toEqual(['0', '11']);
});
