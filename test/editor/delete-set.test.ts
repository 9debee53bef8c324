import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { startPracticeDownloads } from '../../practice/minecraft/downloads.ts';
import { startPracticeSite } from '../../practice/site.ts';
import { fetch } from '../fetch.ts';
import { gameEnvironment } from '../game-environment.ts';
import { cleanUp, closeLater, startTestServer } from '../server.ts';
import { signIn } from '../sign-in.ts';

afterEach(cleanUp);

test('a set that is deleted in the middle of its game takes the game and the world along, and nothing else', async () => {
  const site = await startPracticeSite({ token: 'test-token' });
  const downloads = await startPracticeDownloads();
  const env = gameEnvironment(downloads.hosts);
  const server = await startTestServer({ env: { ...env, QVR_SITE_URL: site.url } });
  const own = await signIn(server.url);
  const page = own.connect();
  closeLater(page, site, downloads);
  await own.ask('streamer/profile', { tiktokId: 'alice', minecraftUsername: 'Alice' });

  const states: string[] = [];
  page.on('mcStatus', ({ setId, status }) => states.push(`${setId} ${status}`));
  const folders = () => readdirSync(join(server.userData, 'servers')).sort();
  const play = async (setId: number) => {
    await own.ask('mc-server/start', { setId });
    await vi.waitFor(() => expect(states).toContain(`${setId} running`), 20_000);
  };

  await vi.waitFor(async () => expect((await own.ask('web/sets/2/active', {})).status).toBe(200), 10_000);
  await play(1);
  await play(2);
  for (const setId of ['', '..', '../..', 'x', 1.5, 0, -1, 999, null, [1]]) page.emit('deleteSet', { setId });
  const deleted = await fetch(`${server.url}/api/web/sets/2`, { method: 'DELETE' });
  expect(await deleted.json()).toEqual({ success: true });
  await vi.waitFor(() => expect(folders()).toEqual(['1']), 10_000);
  expect(states.slice(-2)).toEqual(['2 stopping', '2 stopped']);

  states.length = 0;
  await play(1);
  page.emit('deleteSet', { setId: '1' });
  await vi.waitFor(() => expect(folders()).toEqual([]), 10_000);
  expect(existsSync(join(server.userData, 'data.db'))).toBe(true);
  expect(server.sessionLog()).not.toContain('見送り: set=1');
});
