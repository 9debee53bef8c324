import { expect, vi } from 'vitest';
import type { FlatEvent } from '../src/rules/live/flat-event.ts';
import type { Action } from '../src/rules/records.ts';
import { createLiveState } from '../src/server/live/state.ts';
import { createConnections } from '../src/server/platforms/connections.ts';
import type { Services } from '../src/server/services.ts';

/**
 * What the handlers of live events call, with every call noted. One rule answers every event. `fail` makes a neighbour
 * throw from then on.
 */
export function liveNeighbours() {
  const calls: [name: string, ...values: unknown[]][] = [];
  const failing = new Set<string>();
  const neighbour = (name: string, answers: Record<string, unknown>) =>
    Object.fromEntries(
      Object.entries(answers).map(([operation, answer]) => [
        operation,
        (...values: unknown[]) => {
          calls.push([`${name}.${operation}`, ...values]);
          if (failing.has(`${name}.${operation}`)) throw new Error('broken');
          return answer;
        },
      ]),
    );

  const rule = { name: 'Boom', device: 'minecraft', showName: true, showFirework: true } as Action;
  const log = { log: vi.fn(), warn: vi.fn(), debug: vi.fn() };
  const services = {
    log,
    account: { LOCAL_STREAMER_ID: 1 },
    config: { USER_DATA: '' },
    connections: createConnections(),
    db: neighbour('db', {
      addViewerGift: null,
      addViewerLike: null,
      addViewerComment: null,
      getActionSetById: {},
      getActionsForSet: [],
      getSetting: null,
      getUser: {},
    }),
    coins: neighbour('coins', { addCoinTotal: null, checkCoinCumulative: null, getGiftMultiplierState: null }),
    emitters: neighbour('emitters', { emitLog: null }),
    execute: neighbour('execute', { getMatchingActions: [rule], executeActionsForTrigger: null }),
    feed: neighbour('feed', { emitOverlayGift: null, liveLog: null }),
    gameTexts: neighbour('gameTexts', {
      showChat: null,
      showGiftChat: null,
      showEventChat: null,
      showTitle: null,
      showFirework: null,
    }),
    giftCatalog: neighbour('giftCatalog', { learnUnknownGift: null }),
    overlayPush: neighbour('overlayPush', { relayNotify: null }),
    realtime: neighbour('realtime', { send: null }),
    relay: neighbour('relay', { relayEvent: null, askSite: Promise.resolve({ had: false }) }),
    screenEffects: neighbour('screenEffects', { fireLiveEffects: null, liveEffects: [] }),
    ttsApp: neighbour('ttsApp', { onEvent: null }),
    viewerRelay: neighbour('viewerRelay', { relayViewerActivity: null, relayLiveLike: null, relayLiveFollow: null }),
  } as unknown as Services;
  services.live = createLiveState(services);
  calls.length = 0;

  return {
    services,
    log,
    calls,
    fail: (name: string) => failing.add(name),
    /** What an operation was called with, call by call. */
    given: (name: string) => calls.filter(([called]) => called === name).map(([, ...values]) => values),
    /** The names of all calls, in order. */
    names: () => calls.map(([name]) => name),
  };
}

/** What can't be done, or is not worth asking, when the named call gives no answer. */
const GOES_WITH: Record<string, string[]> = {
  'execute.getMatchingActions': ['gameTexts.showTitle', 'gameTexts.showFirework'],
  'db.getUser': ['screenEffects.liveEffects'],
};

/**
 * The calls that the handling of an event makes. Then handles it once for each of them with that one failing, and sees
 * that all others are made.
 */
export async function stepsOfEvent(event: (services: Services) => unknown): Promise<string[]> {
  async function handle(services: Services) {
    await event(services);
    vi.advanceTimersByTime(10); // Some of it waits until the commands are sent.
  }
  const healthy = liveNeighbours();
  await handle(healthy.services);
  const steps = healthy.names();
  for (const step of new Set(steps)) {
    const { services, fail, names } = liveNeighbours();
    fail(step);
    await handle(services);
    const lost = GOES_WITH[step] ?? [];
    expect(names(), `calls while ${step} fails`).toEqual(steps.filter((name) => !lost.includes(name)));
  }
  return steps;
}

export const viewer = (name: string): FlatEvent => ({
  platform: 'tiktok',
  userId: `id-${name}`,
  uniqueId: name,
  nickname: name,
});
