/** Two streamers with one computer, and the page that the first one has left open. */
import { expect, test } from 'vitest';
import { earlierEvenings } from '../practice/site/data/earlier-evenings.ts';
import { startPracticeSite } from '../practice/site.ts';
import { usePractice } from './browser.ts';
import { AT_GAMES, hands } from './editor/studio.ts';
import { cleanUp, startTestServer, type TestServer } from './server.ts';

const home = usePractice(async () => {
  const sites = {
    ayu: await startPracticeSite({ token: 'ayu' }),
    ayuAnew: await startPracticeSite({ token: 'ayu-anew' }),
    ben: await startPracticeSite({ token: 'ben' }),
  };
  for (const site of Object.values(sites)) earlierEvenings(site.data);
  sites.ben.answer('/api/overlay/token', { status: 200, json: { token: 'bens-overlays' } });
  let server: TestServer | undefined;
  async function signIn(who: keyof typeof sites) {
    await server?.stop();
    const { port, userData } = server ?? {};
    const place = port && userData ? { port, userData } : {};
    server = await startTestServer({ ...place, token: sites[who].token, env: { QVR_SITE_URL: sites[who].url } });
    return server.url;
  }
  return {
    url: await signIn('ayu'),
    kept: AT_GAMES,
    sites,
    signIn,
    async close() {
      await cleanUp();
      for (const site of Object.values(sites)) await site.close();
    },
  };
});

test('what a page couldn’t save reaches nobody else, and the page shows whose it is now', async () => {
  const { signIn, sites } = home.practice;
  const saved = (who: keyof typeof sites) =>
    sites[who].requests.filter(({ method, path }) => method === 'PUT' && path === '/api/web/account-rankings');
  const editor = hands(await home.open('/', { width: 1280, height: 900 }));
  await editor.press('オーバーレイ');
  const title = editor.card('いいねランキング').getByRole('textbox', { name: 'タイトル' });
  sites.ayu.answer('PUT /api/web/account-rankings', { status: 503 });
  await title.fill('Ayu’s friends');
  await expect.poll(() => saved('ayu').length).toBeGreaterThan(0);
  // The same streamer with a new sign-in loses nothing.
  sites.ayuAnew.answer('PUT /api/web/account-rankings', { status: 503 });
  await signIn('ayuAnew');
  await expect.poll(() => JSON.stringify(saved('ayuAnew')), { timeout: 40_000 }).toContain('Ayu’s friends');

  await signIn('ben');
  await expect.poll(() => title.inputValue(), { timeout: 40_000 }).toBe('いいね職人');
  await editor.page.getByRole('slider', { name: '表示人数' }).first().press('ArrowRight');
  await expect.poll(() => saved('ben')).toHaveLength(1);
  expect(JSON.stringify(saved('ben'))).not.toContain('Ayu');
});
