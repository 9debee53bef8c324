import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

/** How many times the data is drawn and read in as many spins as there are answers: a status, or null for none. */
async function spinsWith(answers: readonly (number | null)[], flags: object = {}) {
  const render = vi.fn();
  const ask = vi.fn(async () => {
    const status = answers[ask.mock.calls.length - 1];
    if (!status) throw new TypeError('Failed to fetch');
    return Response.json({ actions: [] }, { status });
  });
  vi.stubGlobal('window', { OverlayCore: { render }, ...flags });
  vi.stubGlobal('location', { search: '' });
  vi.stubGlobal('fetch', ask);
  const { fetchAndRender } = await import('./refetch.ts');
  for (const _ of answers) await fetchAndRender();
  return { read: ask.mock.calls.length, drawn: render.mock.calls.length };
}

test('a page that reads its data itself does so after a spin, until its host has refused twice in a row', async () => {
  const info = vi.spyOn(console, 'info').mockReturnValue();
  expect(await spinsWith([404, null, 200, 404, null, 404, 200])).toEqual({ read: 6, drawn: 1 });
  expect(info).toHaveBeenCalledOnce();
});

test('a page that gets pushes asks for nothing', async () => {
  expect(await spinsWith([200], { __OVERLAY_NO_AUTOPOLL: true })).toEqual({ read: 0, drawn: 0 });
});
