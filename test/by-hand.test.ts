import { afterEach, expect, test, vi } from 'vitest';
import { startPracticeRcon } from '../practice/rcon.ts';
import { startPracticeSite } from '../practice/site.ts';
import type { ActionSet } from '../src/rules/records.ts';
import { cleanUp, startTestServer } from './server.ts';
import { signIn } from './sign-in.ts';

const open: { close(): unknown }[] = [];
afterEach(async () => {
  await cleanUp();
  for (const one of open.splice(0)) await one.close();
});

test("from a button to the game: a rule by hand, and a sample viewer's gift that sets the same rule off", async () => {
  const site = await startPracticeSite({ token: 'test-token' });
  // The only gift that a sample viewer can choose.
  const rose = { gifts: { 5655: { coins: 1 } }, names: { 5655: { US: 'Rose' } }, observations: { 5655: { JP: 1 } } };
  site.answer('/api/catalog', { status: 200, json: { version: 1, ...rose } });
  const game = await startPracticeRcon({ players: ['local-user'] });
  const env = { QVR_SITE_URL: site.url, RCON_HOST: game.host, RCON_PASSWORD: game.password };
  const server = await startTestServer({ env });
  const { ask, connect } = await signIn(server.url);
  open.push(site, game);

  let sets: ActionSet[] = [];
  const socket = connect();
  open.push(socket);
  socket.on('streamerUpdate', (data: { sets: ActionSet[] }) => {
    sets = data.sets;
  });
  // The sets come from the member site, and no command goes out before the player is known.
  await vi.waitFor(() => {
    expect(sets).toHaveLength(2);
    expect(game.commands).toContain('op local-user');
  }, 10_000);

  const [set] = sets;
  const rule = set?.actions.find(({ triggerData }) => triggerData.giftName === 'Rose');
  const effect = 'asplayer local-user give local-user cooked_chicken 1';
  const effects = () => game.commands.filter((command) => command === effect).length;
  socket.emit('manualExecute', { username: 'local-user', actionId: rule?.id });
  await vi.waitFor(() => expect(effects()).toBe(1), 10_000);

  const answer = await ask('control/test-send', { kind: 'gift', setId: String(set?.id) });
  expect(await answer.json()).toEqual({ success: true });
  await vi.waitFor(() => expect(effects()).toBe(2), 10_000);
  await vi.waitFor(() => expect(game.commands.join('\n')).toMatch(/title @a title .*焼き鳥の差し入れ ×1/), 10_000);
});
