import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { headlessBrowser } from '../../test/headless-browser.ts';
import { cleanUp, testFolder } from '../../test/server.ts';
import { createBrowserDesktop } from './desktop/browser-desktop.ts';
import type { DesktopWindow } from './desktop/desktop.ts';
import { createSpeechWindow } from './speech-window.ts';

let window: DesktopWindow;
const closed = vi.fn();

beforeEach(async () => {
  const folder = testFolder();
  const browser = await headlessBrowser(folder);
  vi.stubEnv('QVR_BROWSER', browser.file);
  window = await createBrowserDesktop(folder).openWindow({
    address: 'data:text/html,window',
    width: 300,
    height: 200,
    mayNavigate: () => true,
    onNewWindow() {},
    appKey: () => null,
    onAppKey() {},
    onLoaded() {},
    onLoadFailed: () => false,
    onCrashed() {},
    onClosed: closed,
    onLost: closed,
  });
}, 60_000);

afterEach(async () => {
  window.close();
  await vi.waitFor(() => expect(closed).toHaveBeenCalled(), 10_000);
  vi.unstubAllEnvs();
  closed.mockClear();
  await cleanUp();
});

/** Silence of so many ms. */
function wav(ms: number): string {
  const sound = Buffer.alloc(44 + ms * 16);
  sound.write('RIFF....WAVEfmt ');
  sound.writeUInt32LE(sound.length - 8, 4);
  sound.set([16, 0, 0, 0, 1, 0, 1, 0], 16);
  sound.writeUInt32LE(8_000, 24);
  sound.writeUInt32LE(16_000, 28);
  sound.set([2, 0, 16, 0], 32);
  sound.write('data', 36);
  sound.writeUInt32LE(ms * 16, 40);
  return sound.toString('base64');
}

test('the page tells of each end once, and of none that was cut short', async () => {
  const done = vi.fn();
  const speech = createSpeechWindow({
    openHidden: window.openHidden,
    programDir: join(import.meta.dirname, '..', '..'),
    onDone: done,
  });
  const play = (id: number, ms: number) => speech.ttsPlayerSend({ type: 'tts-play', id, wav: wav(ms) });
  play(1, 60_000);
  play(2, 60_000);
  play(3, 300);
  await vi.waitFor(() => expect(done.mock.calls).toEqual([[3]]), 10_000);
  play(4, 60_000);
  speech.ttsPlayerSend({ type: 'tts-stop' });
  speech.ttsPlayerSend({ type: 'tts-play', id: 5, wav: 'no sound' });
  await vi.waitFor(() => expect(done.mock.calls).toEqual([[3], [5]]), 10_000);
}, 60_000);

test('a page whose process dies is told of', async () => {
  const onLost = vi.fn();
  const opened = window.openHidden({ address: 'chrome://crash', onMessage() {}, onLost });
  await expect(opened).rejects.toThrow('has gone');
  expect(onLost).toHaveBeenCalledOnce();
}, 60_000);
