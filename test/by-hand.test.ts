import { afterEach, expect, test, vi } from 'vitest';
import { environmentFor } from '../practice/preload.ts';
import { startPracticeRcon } from '../practice/rcon.ts';
import { startPracticeSite } from '../practice/site.ts';
import { startPracticeTiktok } from '../practice/tiktok.ts';
import type { ActionSet } from '../src/rules/records.ts';
import { cleanUp, closeLater, startTestServer } from './server.ts';
import { signIn } from './sign-in.ts';

afterEach(cleanUp);

test("from a button to the game: a rule by hand, and a sample viewer's follow that sets the same rule off", async () => {
  const tiktok = await startPracticeTiktok();
  const site = await startPracticeSite({ token: 'test-token', signing: tiktok.signing });
  const game = await startPracticeRcon({ players: ['local-user'] });
  const practice = { QVR_SITE_URL: site.url, RCON_HOST: game.host, RCON_PASSWORD: game.password };
  const env = { ...environmentFor(tiktok.hosts), ...practice };
  const server = await startTestServer({ env });
  const { ask, connect } = await signIn(server.url);
  closeLater(site, game, tiktok);

  let sets: ActionSet[] = [];
  const socket = connect();
  closeLater(socket);
  socket.on('streamerUpdate', (data: { sets: ActionSet[] }) => {
    sets = data.sets;
  });
  // The sets come from the member site, and no command goes out before the player is known.
  await vi.waitFor(() => {
    expect(sets).toHaveLength(2);
    expect(game.commands).toContain('op local-user');
  }, 10_000);

  const [set] = sets;
  const rule = set?.actions.find(({ triggerType }) => triggerType === 'follow');
  const effects = () => game.commands.filter((command) => /^asplayer local-user .*sunflower/.test(command)).length;
  socket.emit('manualExecute', { username: 'local-user', actionId: rule?.id });
  await vi.waitFor(() => expect(effects()).toBe(1), 10_000);

  // Rules answer viewers only while their set is live.
  await ask('live/connect', { channelId: '@practice', platform: 'tiktok' });
  await vi.waitFor(
    async () => expect(await (await ask('live/status')).json()).toMatchObject({ state: 'connected' }),
    10_000,
  );
  socket.emit('testSend', { username: 'local-user', kind: 'follow', setId: set?.id });
  await vi.waitFor(() => expect(effects()).toBe(2), 10_000);
  await vi.waitFor(() => expect(game.commands.join('\n')).toMatch(/title @a subtitle .*サンプル/), 10_000);
});
