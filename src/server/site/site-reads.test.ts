import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Services } from '../services.ts';
import { createSiteReads, type SiteReads } from './site-reads.ts';

let pings: PromiseWithResolvers<Response>[] = [];
let siteReads: SiteReads;
const isHeard = () => new Response('{}');

beforeEach(() => {
  vi.useFakeTimers();
  pings = [];
  vi.spyOn(globalThis, 'fetch').mockImplementation(() => {
    const ping = Promise.withResolvers<Response>();
    pings.push(ping);
    return ping.promise;
  });
  const services = { config: { MEMBER_SITE_URL: 'https://site.example' }, log: { log() {}, warn() {} } };
  siteReads = createSiteReads(services as unknown as Services);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A read that the site answers after so long. */
const read = (ms: number) =>
  siteReads.read(
    (silence) =>
      new Promise((resolve, reject) => {
        setTimeout(resolve, ms, 'answer');
        silence.addEventListener('abort', () => reject(silence.reason));
      }),
  );

test('a silent site ends every read, and new ones fail at once until it is heard again', async () => {
  const reads = Promise.allSettled([read(60_000), read(60_000)]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(pings).toHaveLength(1);
  pings[0]?.reject(new Error('timeout'));
  expect(await reads).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }]);
  await expect(read(0)).rejects.toThrow();

  await vi.advanceTimersByTimeAsync(4000);
  expect(pings).toHaveLength(3);
  pings[2]?.resolve(isHeard());
  await vi.advanceTimersByTimeAsync(0);
  // One that set out before tells nothing new.
  pings[1]?.reject(new Error('timeout'));
  const later = read(10);
  await vi.advanceTimersByTimeAsync(4000);
  expect([await later, pings.length]).toEqual(['answer', 3]);
});

test('a line that takes two seconds there and back isn’t taken for a silent site', async () => {
  // Fake timers leave the real one alone.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const limit = new AbortController();
    setTimeout(() => limit.abort(), ms);
    return limit.signal;
  });
  vi.spyOn(globalThis, 'fetch').mockImplementation(
    (_address, init) =>
      new Promise((resolve, reject) => {
        setTimeout(() => resolve(isHeard()), 8000);
        init?.signal?.addEventListener('abort', reject);
      }),
  );
  const slow = read(8000);
  await vi.advanceTimersByTimeAsync(9000);
  expect(await slow).toBe('answer');
});

test('what only takes long is waited for', async () => {
  const slow = read(20_000);
  await vi.advanceTimersByTimeAsync(1000);
  pings[0]?.resolve(isHeard());
  await vi.advanceTimersByTimeAsync(19_000);
  expect([await slow, pings.length]).toEqual(['answer', 1]);
});
