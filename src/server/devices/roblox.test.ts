import { expect, onTestFinished, test, vi } from 'vitest';
import type { Services } from '../services.ts';
import { createRoblox } from './roblox.ts';

test('steps go to the member site with the device token, and the streamer is told when they do not arrive', async () => {
  const emitLog = vi.fn();
  const refusal = () => new Response('{"error":"ゲームがつながっていません"}', { status: 409 });
  const fetch = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => refusal());
  onTestFinished(() => fetch.mockRestore());
  const runWith = (AUTH_TOKEN: string) => {
    const config = { AUTH_TOKEN, MEMBER_SITE_URL: 'https://site.example' };
    const roblox = createRoblox({ config, emitters: { emitLog } } as unknown as Services);
    return roblox.runRobloxSteps([{ type: 'roblox' }], 2, 50, { label: 'Fun', units: 0 });
  };

  await runWith('');
  await runWith('token');
  fetch.mockRejectedValueOnce(new Error('fetch failed'));
  await runWith('token');
  // A hotel's Wi-Fi wants somebody to sign in.
  fetch.mockResolvedValueOnce(new Response('<h1>Wi-Fi</h1>'));
  await runWith('token');
  fetch.mockResolvedValueOnce(new Response(''));
  await runWith('token');
  fetch.mockResolvedValueOnce(Response.json({ error: 'ゲームが閉じています' }));
  await runWith('token');
  expect(emitLog.mock.calls.flat()).toEqual([
    '⚠️ Roblox: ログインしていないため送れません',
    '⚠️ Roblox: 送れませんでした（ゲームがつながっていません）',
    '⚠️ Roblox: 送れませんでした（fetch failed）',
    '⚠️ Roblox: 送れませんでした（JSONではない応答）',
    '⚠️ Roblox: 送れませんでした（ゲームが閉じています）',
  ]);
  const [address, request] = fetch.mock.calls[0] ?? [];
  expect(address).toBe('https://site.example/api/web/roblox/run');
  expect(request?.headers).toMatchObject({ authorization: 'Bearer token' });
  const sent = { steps: [{ type: 'roblox' }], times: 2, intervalMs: 50, test: false, label: 'Fun', units: 0 };
  expect(JSON.parse(String(request?.body))).toEqual(sent);
});
