import { expect, test, vi } from 'vitest';
import { createTabWristband } from './tab-wristband.ts';

const site = vi.hoisted(() => ({ line: undefined as unknown }));
vi.mock('../../frame/server-events.ts', () => ({ serverLine: () => site.line, onServerEvent() {} }));
vi.mock('./clock.ts', () => ({ wait: (ms: number) => new Promise((resolve) => setTimeout(resolve, ms)) }));

test('a site that is too busy for the tab at first hears of its wristband later', async () => {
  vi.useFakeTimers();
  const keys = [Promise.reject(new Error('operation has timed out')), Promise.resolve({ key: 'k' })];
  site.line = { connected: true, id: 'tab', on() {}, timeout: () => ({ emitWithAck: () => keys.shift() }) };
  vi.stubGlobal('addEventListener', () => {});
  const registered: unknown[] = [];
  vi.stubGlobal('fetch', async (_path: string, { body }: { body: string }) => {
    registered.push(JSON.parse(body));
    return Response.json({ ok: true });
  });
  const characteristic = { writeValueWithResponse: async () => {} };
  const gatt = {
    connect: async () => {},
    disconnect() {},
    getPrimaryService: async () => ({ getCharacteristic: async () => characteristic }),
  };
  const device = Object.assign(new EventTarget(), { name: 'Pavlok-3', gatt });

  const tab = createTabWristband({ requestDevice: async () => device });
  await tab.connect();
  expect(tab.now.value.state).toBe('connected');
  expect(registered).toEqual([]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(registered).toEqual([{ on: true, claim: true, socketId: 'tab', key: 'k' }]);
});
