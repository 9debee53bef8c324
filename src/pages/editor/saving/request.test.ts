import { afterEach, expect, test, vi } from 'vitest';
import { ask, hasRefused, tell } from './request.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

const PAGE = '<h1>Wi-Fi</h1>';

test.each([
  ['a record', 200, '{"id":1}', 'done', 'done'],
  ['nothing, which is enough for a change of which no more is asked', 204, null, 0, 'done'],
  ['an error in a success', 200, '{"error":"full"}', 200, 200],
  ['a page in its place', 200, PAGE, 0, 0],
  ['the page of a filter', 403, PAGE, 403, 403],
  ['a refusal of its own', 403, '{"error":"not yours"}', 'refused', 'refused'],
])('what the site has answered: %s', async (_, status, body, asked, told) => {
  vi.stubGlobal('fetch', async () => new Response(body, { status }));
  const outcomeOf = async (send: typeof tell) => {
    const answer = await send('PUT', '/look');
    if (answer.ok) return 'done';
    return hasRefused(answer) ? 'refused' : answer.status;
  };
  expect([await outcomeOf(ask), await outcomeOf(tell)]).toEqual([asked, told]);
});
