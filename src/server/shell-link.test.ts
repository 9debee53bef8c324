import { EventEmitter } from 'node:events';
import { afterEach, expect, test, vi } from 'vitest';
import type { ShellToServer } from '../common/process-messages.ts';
import type { Services } from './services.ts';
import { createShellLink } from './shell-link.ts';

const log = vi.fn();
const send = vi.fn();
const gracefulShutdown = vi.fn();

/** The link with the shell's end of its channel. */
function link() {
  const channel = Object.assign(new EventEmitter(), { connected: true, send: vi.fn(() => true) });
  const services = { log: { log }, realtime: { send }, shutdown: { gracefulShutdown } } as unknown as Services;
  const shell = createShellLink(services, channel as unknown as NodeJS.Process);
  return { shell, channel, hear: (message: Partial<ShellToServer> | null) => channel.emit('message', message) };
}

afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
});

test('a question gets its own answer, and nobody waits for a shell that is silent or gone', async () => {
  vi.useFakeTimers();
  const { shell, channel, hear } = link();
  const ask = (id: string) => shell.ask({ type: 'pick-folder', id, title: '', defaultPath: '', lang: '' }, 1000);
  const [first, second, third] = [ask('1'), ask('2'), ask('3')];
  hear({ type: 'pick-folder-result', id: '2', path: '/games' });
  hear({ type: 'pick-folder-result', id: '1' });
  expect(await Promise.all([first, second])).toEqual(['', '/games']);
  vi.advanceTimersByTime(1000);
  expect(await third).toBeUndefined();
  hear({ type: 'pick-folder-result', id: '3', path: '/late' });

  // Full of a spoken sentence: it still takes the question.
  channel.send.mockReturnValueOnce(false);
  const behind = ask('5');
  hear({ type: 'pick-folder-result', id: '5', path: '/behind' });
  expect(await behind).toBe('/behind');

  channel.connected = false;
  expect(await ask('4')).toBeUndefined();
  expect(channel.send).toHaveBeenCalledTimes(4);
});

test('what the shell reports is kept and passed on; what nobody knows is ignored', () => {
  const { shell, hear } = link();
  hear(null);
  hear({ type: 'from-a-newer-shell' } as never);
  hear({ type: 'pavlok-state', status: { state: 'connected', name: 'Pavlok-3' } });
  expect(shell.pavlokStatus).toEqual({ state: 'connected', name: 'Pavlok-3' });
  hear({ type: 'pavlok-state' });
  expect(shell.pavlokStatus).toEqual({ state: 'disconnected', name: '' });

  hear({ type: 'update-downloaded', version: '2.0.0' });
  expect(shell.pendingUpdate).toEqual({ version: '2.0.0' });
  expect(send).toHaveBeenCalledExactlyOnceWith('mc', 'updateReady', { version: '2.0.0' });
  hear({ type: 'file-log', message: 'checked' });
  hear({ type: 'file-log', category: 'crash' });
  expect(log.mock.calls).toEqual([
    ['updater', 'DL完了通知を受信 version=2.0.0'],
    ['updater', 'checked'],
    ['crash', ''],
  ]);
  expect(gracefulShutdown).not.toHaveBeenCalled();
});
