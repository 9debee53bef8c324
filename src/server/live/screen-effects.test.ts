import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { liveNeighbours, viewer } from '../../../test/live-neighbours.ts';
import { createCoins } from './coins.ts';
import { appTriggerData } from './run-rules.ts';
import { createScreenEffects } from './screen-effects.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const lion = { ...viewer('A'), giftName: 'Lion', diamondCount: 500 };
const sound = { kind: 'sound', url: '/fx-lib/boom.mp3' };

function start(...effects: object[]) {
  const neighbours = liveNeighbours();
  const { services, given, calls } = neighbours;
  let connected = true;
  Object.assign(services.relay ?? {}, { getStatus: () => ({ connected }) });
  services.coins = createCoins(services);
  const listed = effects.map((effect, index) => ({ id: index + 1, enabled: true, items: [sound], ...effect }));
  services.db.getSetting = () => JSON.stringify(listed);
  const screenEffects = createScreenEffects(services);
  return {
    ...neighbours,
    screenEffects,
    disconnect: () => {
      connected = false;
    },
    gift(count: number, event: object = {}) {
      calls.length = 0;
      const gift = { ...lion, ...event };
      services.coins.addCoinTotal(gift, 500 * count);
      screenEffects.fireLiveEffects('me', 'gift', gift, appTriggerData('gift', gift, count), count, true);
      return given('relay.relayEvent').map(([, message]) => message);
    },
  };
}

const named = { type: 'gift', data: { giftName: 'Lion' } };
const perThousand = { type: 'gift', data: { giftMode: 'coin', coinMode: 'cumulative', threshold: 1000 } };

test('a gift plays its effects at the member site, and the streamer reads of it', () => {
  const { gift, given, disconnect } = start({ name: 'Roar', trigger: named }, { name: 'Total', trigger: perThousand });
  const who = { nickname: 'A', face: '', handle: 'A' };
  expect(gift(1)).toEqual([{ id: 1, times: 1, ev: { who, giftName: 'Lion', count: 1, giftDiamond: 500 } }]);
  expect(gift(3, { __qvrTest: true })).toMatchObject([
    { id: 1, times: 3, test: true },
    { id: 2, times: 1, test: true },
  ]);
  expect(given('emitters.emitLog')).toEqual([
    ['🎬 演出: Roar ×3', 'me'],
    ['🎬 演出: Total', 'me'],
  ]);
  disconnect();
  gift(1);
  expect(given('emitters.emitLog')).toEqual([
    ['🎬 演出: Roar（サイトにつながっていないため配信画面には出ません）', 'me'],
  ]);
});

test('quiet times last until they are over or a new live begins, whoever sets the clock', () => {
  const { gift, screenEffects } = start({ trigger: named, options: { cooldownSec: 10 } });
  expect(gift(1)).toHaveLength(1);
  vi.advanceTimersByTime(3000);
  expect(gift(1)).toHaveLength(0);
  screenEffects.forgetFires();
  expect(gift(1)).toHaveLength(1);
  vi.setSystemTime(Date.now() - 3_600_000);
  vi.advanceTimersByTime(10_000);
  expect(gift(1)).toHaveLength(1);
});

test('a fault is one warning; a list that cannot be read is empty', () => {
  const { gift, services, screenEffects, log, fail } = start({ trigger: named });
  fail('relay.relayEvent');
  gift(1);
  expect(log.warn.mock.calls).toEqual([['effects', '演出の判定に失敗: broken']]);
  services.db.getSetting = () => 'not JSON';
  expect(screenEffects.liveEffects()).toEqual([]);
  services.db.getSetting = () => {
    throw new Error('closed');
  };
  expect(screenEffects.liveEffects()).toEqual([]);
});
