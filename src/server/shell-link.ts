import type { READY, ServerToShell, ShellToServer } from '../common/process-messages.ts';
import type { PavlokStatus } from '../rules/devices/device-records.ts';
import type { LogCategory, Services } from './services.ts';

/** The message channel to the shell that started the server. Without a shell, sending does nothing. */
export interface ShellLink {
  readonly connected: boolean;
  /** False when there is no channel or it takes nothing any more. */
  send(message: ServerToShell | typeof READY): boolean;
  /** Sends a question and waits for the answer of the same `id`; undefined when none came in time. */
  ask(message: ServerToShell & { id: string }, timeLimitMs: number): Promise<unknown>;
  /** The last that the shell reported of the wristband. */
  readonly pavlokStatus: Partial<PavlokStatus>;
  /** An update that the shell has downloaded and that waits for the streamer's word. */
  readonly pendingUpdate: { version: string } | null;
}

/** The process's own end of the channel; tests hand over an emitter. */
type Channel = Pick<NodeJS.Process, 'connected' | 'send' | 'on'>;

export function createShellLink(
  services: Pick<Services, 'log' | 'realtime' | 'shutdown' | 'ttsApp'>,
  channel: Channel = process,
): ShellLink {
  const waiting = new Map<string, (answer: unknown) => void>();
  let pavlokStatus: Partial<PavlokStatus> = { state: 'disconnected', name: '' };
  let pendingUpdate: { version: string } | null = null;

  function answer(id: string, value: unknown) {
    waiting.get(id)?.(value);
  }

  channel.on('message', (message: ShellToServer | null) => {
    switch (message?.type) {
      case 'shutdown':
        services.log.log('app', 'シャットダウン要求を受信（graceful停止開始）');
        services.shutdown.gracefulShutdown();
        break;
      case 'pick-folder-result':
        answer(message.id, typeof message.path === 'string' ? message.path : '');
        break;
      case 'pavlok-result':
        answer(message.id, message.result);
        break;
      case 'pavlok-state':
        pavlokStatus = message.status ?? { state: 'disconnected', name: '' };
        break;
      case 'tts-done':
        services.ttsApp.done(message.id);
        break;
      case 'update-downloaded':
        services.log.log('updater', `DL完了通知を受信 version=${message.version ?? ''}`);
        pendingUpdate = { version: message.version };
        services.realtime.send('mc', 'updateReady', pendingUpdate);
        break;
      case 'file-log':
        services.log.log((message.category || 'updater') as LogCategory, message.message ?? '');
        break;
    }
  });
  // A shell that dies says nothing. Without it the server would go on unseen and keep the port.
  channel.on('disconnect', () => services.shutdown.gracefulShutdown());

  function send(message: Parameters<ShellLink['send']>[0]): boolean {
    if (!channel.connected || !channel.send) return false;
    try {
      // Without a callback a failure to write would be thrown later, as an uncaught error.
      channel.send(message, undefined, undefined, () => {});
      // What the channel answers is only whether it has much to carry: a spoken sentence is enough.
      return true;
    } catch {
      return false;
    }
  }

  return {
    get connected() {
      return channel.connected === true;
    },
    send,
    ask(message, timeLimitMs) {
      return new Promise((resolve) => {
        const finish = (answer?: unknown) => {
          clearTimeout(timer);
          waiting.delete(message.id);
          resolve(answer);
        };
        const timer = setTimeout(finish, timeLimitMs);
        waiting.set(message.id, finish);
        if (!send(message)) finish();
      });
    },
    get pavlokStatus() {
      return pavlokStatus;
    },
    get pendingUpdate() {
      return pendingUpdate;
    },
  };
}
