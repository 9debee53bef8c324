import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopWindow, WindowOptions } from './desktop/desktop.ts';
import { createMainWindow, type MainWindow } from './main-window.ts';

const load = vi.fn();
const openOutside = vi.fn();
const onLost = vi.fn();
const onNoWindow = vi.fn();
const openWindow = vi.fn(async (options: WindowOptions): Promise<DesktopWindow> => {
  page = options;
  return { load, reload() {}, raise() {}, zoom() {}, close() {}, openHidden: vi.fn() };
});
let window: MainWindow;
let page: WindowOptions;
let isRestarting: boolean;

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  isRestarting = false;
  window = newWindow();
  window.open();
  expect(page.address).toMatch(/^file:.*\/views\/splash\.html\?msg=Loading\+%26\+more$/);
  page.onLoaded();
  await vi.advanceTimersByTimeAsync(0);
  // With the splash alone nobody could use it.
  expect([load.mock.calls, window.isOpen]).toEqual([[], false]);
  window.show();
  await vi.advanceTimersByTimeAsync(0);
  expect([load.mock.calls, window.isOpen]).toEqual([[['http://localhost:3000']], true]);
});

function newWindow() {
  return createMainWindow({
    desktop: { openWindow, openOutside },
    serverUrl: 'http://localhost:3000',
    programDir: '/program',
    trMain: () => 'Loading & more',
    isRestarting: () => isRestarting,
    retryDelayMs: 1_000,
    onClosed() {},
    onLost,
    onNoWindow,
  });
}

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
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
      // The page that is there stays until the last try.
      expect(page.onLoadFailed('ConnectionRefused')).toBe(failures < 5);
      await vi.advanceTimersByTimeAsync(1_000);
    }
    expect(load).toHaveBeenCalledTimes(loads);
    page.onLoaded();
  }
  page.onCrashed();
  await vi.advanceTimersByTimeAsync(1_000);
  expect(load).toHaveBeenCalledTimes(12);
});

test('while the server is replaced, the window keeps its page and waits for the next one', async () => {
  isRestarting = true;
  for (let failures = 0; failures < 7; failures++) expect(page.onLoadFailed('ConnectionRefused')).toBe(true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(load).toHaveBeenCalledOnce();
});

test('a window that hangs holds up the end of the program for seconds only', async () => {
  const closed = vi.fn();
  void window.close().then(closed);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(closed).toHaveBeenCalled();
});

test("whoever asks for the earlier editor gets its address in place of the editor's", async () => {
  vi.stubEnv('OLD_EDITOR', '1');
  window.show();
  await vi.advanceTimersByTimeAsync(0);
  expect(load).toHaveBeenLastCalledWith('http://localhost:3000/streamer');
});

test('whichever is first, the splash or the server: the page comes when both are there', async () => {
  window = newWindow();
  window.open();
  window.show();
  await vi.advanceTimersByTimeAsync(0);
  expect(load).toHaveBeenCalledTimes(1);
  page.onLoaded();
  await vi.advanceTimersByTimeAsync(0);
  expect(load).toHaveBeenCalledTimes(2);

  // The splash is missing.
  window = newWindow();
  window.open();
  isRestarting = true;
  page.onLoadFailed('FileNotFound');
  isRestarting = false;
  window.show();
  await vi.advanceTimersByTimeAsync(0);
  expect(load).toHaveBeenCalledTimes(3);
});

test('a window that opens only when the server is there is no loss', async () => {
  window = newWindow();
  openWindow.mockRejectedValueOnce(new Error('the profile is taken'));
  window.open();
  await vi.advanceTimersByTimeAsync(0);
  expect(onNoWindow).not.toHaveBeenCalled();
  window.show();
  page.onLoaded();
  await vi.advanceTimersByTimeAsync(0);
  expect(load).toHaveBeenCalledTimes(2);

  window = newWindow();
  for (let i = 0; i < 2; i++) openWindow.mockRejectedValueOnce(new Error('no display'));
  window.open();
  await vi.advanceTimersByTimeAsync(0);
  window.show();
  await vi.advanceTimersByTimeAsync(0);
  expect(onNoWindow.mock.calls).toEqual([['no display']]);
});

test('a browser that cannot live here comes back only when the program is started again', async () => {
  const first = page;
  page.onLost();
  expect(onNoWindow).toHaveBeenCalledOnce();
  expect(page).toBe(first);

  window.raise();
  expect(page).not.toBe(first);
  await vi.advanceTimersByTimeAsync(60_000);
  page.onLost();
  expect(onLost).toHaveBeenCalledOnce();
});
