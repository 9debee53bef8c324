/** The overlays that the member site draws, from their cards in the editor to the streaming software. */
import { expect, test } from 'vitest';
import { usePractice } from '../browser.ts';
import { startStudio } from './studio.ts';

const studio = usePractice(startStudio);

const ask = (path: string, init?: RequestInit) => fetch(studio.practice.url + path, init);
const sent = (method: string, body: object): RequestInit => ({
  method,
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(body),
});

test('a module comes from the site as it is, and a test that reaches no overlay is no success', async () => {
  const module = await ask('/overlays/jar.js?v=1');
  expect([await module.text(), module.headers.get('cache-control')]).toEqual([
    'OverlayRuntime.register("jar");',
    'max-age=60',
  ]);
  expect((await ask('/overlays/..%2fapi%2fsync%2fpull')).status).toBe(404);
  expect((await ask('/api/web/overlays/kit-dice')).status).toBe(404);

  const tryOut = async () => (await ask('/api/web/test-send', sent('POST', { kind: 'gift', target: 'jar' }))).status;
  expect(await tryOut()).toBe(200);
  studio.practice.site.answer('POST /api/web/test-send', { status: 503 });
  expect(await tryOut()).toBe(503);
  studio.practice.site.answer('POST /api/web/test-send', null);
});
