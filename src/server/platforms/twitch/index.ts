import { errorText } from '../../../common/error-text.ts';
import type { LiveConnection } from '../live-connection.ts';
import { connectionOver } from '../reader-connection.ts';
import { ANON_REJECTED, connect, type TwitchReader } from './irc-reader.ts';

const JOIN_LIMIT_MS = 15_000;

const REJECTED = 'Twitch がログインなしの接続を受け付けませんでした。時間を置いて、もう一度お試しください';
const SILENT = 'Twitch から応答がありません。チャンネル名と通信の状態を確かめて、もう一度お試しください';

/** `channel`: its login name. Whether it is live chat doesn't tell. Into one that doesn't exist nobody is let. */
export function createTwitchConnection(channel: string, { onLog }: { onLog(line: string): void }): LiveConnection {
  return connectionOver('twitch-adapter', ({ onEvent, onHeard, onDisconnected }) => {
    let reader: TwitchReader | undefined;
    const joined = Promise.withResolvers<void>();

    /** Before the join it is the connect that fails, and nobody hears of the rest. */
    function lost(reason: string, cause?: object) {
      joined.reject(new Error(reason, { cause }));
      onDisconnected();
    }

    return {
      async connect() {
        const timer = setTimeout(function giveUp() {
          lost(SILENT, { code: 'ETIMEDOUT' });
        }, JOIN_LIMIT_MS);
        try {
          reader = connect(channel, {
            log: onLog,
            onJoin: joined.resolve,
            onEvent,
            onHeard,
            onError: (error) => lost(error.message === ANON_REJECTED ? REJECTED : errorText(error), error),
            onClose: () => lost(SILENT),
          });
          await joined.promise;
        } finally {
          clearTimeout(timer);
        }
      },
      disconnect() {
        joined.resolve();
        reader?.disconnect();
      },
      getRoomId: () => '',
      getVideoId: () => '',
    };
  });
}
