import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WindowOptions } from './desktop/desktop.ts';
import { createMainWindow } from './main-window.ts';

const load = vi.fn();
const openOutside = vi.fn();
let page: WindowOptions;

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  const window = createMainWindow({
    desktop: {
      openWindow: async (options) => {
        page = options;
        return { load, reload() {}, raise() {}, zoom() {}, close() {} };
      },
      pickFolder: async () => '',
      openOutside,
    },
    serverUrl: 'http://localhost:3000',
    programDir: '/program',
    trMain: () => 'Loading & more',
    retryDelayMs: 1_000,
    onClosed() {},
    onLost() {},
    onNoWindow() {},
  });
  window.show();
  expect(page.address).toMatch(/^file:.*\/views\/splash\.html\?msg=Loading\+%26\+more$/);
  page.onLoaded();
  await vi.advanceTimersByTimeAsync(0);
  expect(load.mock.calls).toEqual([['http://localhost:3000']]);
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.clearAllMocks();
});

test.each([
  ['http://localhost:3000/editor', true],
  ['http://localhost:3000@evil.example/', false],
  ['http://localhost:30001/', false],
  ['https://localhost:3000/', false],
  ['https://plumivo.example/help', false],
  ['about:blank', true],
])('a navigation to %s: %s', (address, stays) => {
  expect(page.mayNavigate(address)).toBe(stays);
  expect(openOutside.mock.calls).toEqual(stays ? [] : [[address]]);
});

test('a page that asks for a new window gets the browser for web addresses and nothing for others', () => {
  for (const address of ['http://localhost:3000/logout', 'file:///etc/passwd', 'javascript:alert(1)', 'calc:']) {
    page.onNewWindow(address);
  }
  expect(openOutside.mock.calls).toEqual([['http://localhost:3000/logout']]);
});

test('five failed loads in a row are tried again, and five more after one that succeeds', async () => {
  for (const loads of [6, 11]) {
    for (let failures = 0; failures < 7; failures++) {
      page.onLoadFailed('ERR_CONNECTION_REFUSED');
      await vi.advanceTimersByTimeAsync(1_000);
    }
    expect(load).toHaveBeenCalledTimes(loads);
    page.onLoaded();
  }
  page.onCrashed();
  await vi.advanceTimersByTimeAsync(1_000);
  expect(load).toHaveBeenCalledTimes(12);
});
