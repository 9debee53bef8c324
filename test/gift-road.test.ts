import { afterEach, expect, test, vi } from 'vitest';
import type { LocalOverlayPayload } from '../src/rules/overlay/overlay-payload.ts';
import { goLive, type LiveServer } from './live-server.ts';

let live: LiveServer | undefined;
afterEach(() => live?.close());

test('a gift reaches the game, the totals and the overlays; so does a test send, and a run by hand only the game', async () => {
  live = await goLive([
    {
      name: 'Bread',
      triggerData: { giftMode: 'coin', min: 1 },
      steps: [{ type: 'command', command: '/give {player} bread 1 {viewer}' }],
      showName: true,
      showFirework: true,
    },
    {
      name: 'Ten coins',
      triggerData: { giftMode: 'coin', coinMode: 'cumulative', threshold: 10 },
      device: 'mix',
      steps: [{ type: 'win', delta: 1 }],
    },
  ]);
  const { game, page, ruleIds, send } = live;
  const bands: unknown[] = [];
  let shown: LocalOverlayPayload | undefined;
  page.on('overlay:gift', (gift) => bands.push(gift));
  page.on('overlay:update', (payload) => {
    shown = payload;
  });
  const given = () => game.commands.filter((command) => command.startsWith('asplayer'));

  const rose = { giftId: '5655', giftName: 'Rose', diamondCount: 1, giftType: 1, groupId: '77' };
  const ann = { platform: 'tiktok', userId: '1', uniqueId: 'ann', nickname: 'Ann "$&"' };
  await send([
    [{ ...ann, ...rose, repeatCount: 4, repeatEnd: false }],
    [{ ...ann, ...rose, repeatCount: 10, repeatEnd: true }],
  ]);
  await vi.waitFor(() => {
    expect(given()).toEqual(Array(10).fill('asplayer local-user give local-user bread 1 Ann $&'));
    const decorations = game.commands.join('\n');
    for (const shown of ['Bread ×4', 'Bread ×10', 'Rose×10', 'firework_rocket']) expect(decorations).toContain(shown);
    expect(shown?.metrics).toMatchObject({ 'tiktok.coins': 10, winCurrent: 1 });
    expect(shown?.rankingViewers.gift).toMatchObject([{ viewerId: '1', nickname: 'Ann "$&"', giftTotal: 10 }]);
  }, 10_000);
  expect(bands).toMatchObject([
    { giftName: 'Rose', nickname: 'Ann "$&"', count: 4 },
    { giftName: 'Rose', nickname: 'Ann "$&"', count: 6 },
  ]);

  page.emit('testSend', { username: 'local-user', kind: 'gift' });
  await vi.waitFor(() => {
    expect(given()).toHaveLength(11);
    expect(shown?.rankingViewers.gift).toHaveLength(2);
  }, 10_000);
  expect(bands[2]).toMatchObject({ count: 1, test: true });
  const coins = shown?.metrics['tiktok.coins'];
  expect(coins).toBe(shown?.rankingViewers.gift.reduce((sum, { giftTotal }) => sum + giftTotal, 0));

  page.emit('manualExecute', { username: 'local-user', actionId: ruleIds[0] });
  await vi.waitFor(() => expect(given()[11]).toBe('asplayer local-user give local-user bread 1 [QVR]'), 10_000);
  expect(shown?.metrics['tiktok.coins']).toBe(coins);
  expect(bands).toHaveLength(3);
});
