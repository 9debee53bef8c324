import type { LiveConnection } from '../live-connection.ts';
import { connectionOver } from '../reader-connection.ts';
import { ANON_REJECTED, connect, type TwitchReader } from './irc-reader.ts';

/** `channel`: its login name. Whether it is live, and whether it exists at all, chat doesn't tell. */
export function createTwitchConnection(channel: string, { onLog }: { onLog(line: string): void }): LiveConnection {
  return connectionOver('twitch-adapter', ({ onEvent, onStreamEnd, onDisconnected }) => {
    let reader: TwitchReader | undefined;
    return {
      async connect() {
        reader = connect(channel, {
          log: onLog,
          onEvent,
          // Whom Twitch refuses, it refuses again: there is no point in a reconnect.
          onError: ({ message }) => (message === ANON_REJECTED ? onStreamEnd() : onDisconnected()),
          onClose: onDisconnected,
        });
      },
      disconnect: () => reader?.disconnect(),
      getRoomId: () => '',
      getVideoId: () => '',
    };
  });
}
