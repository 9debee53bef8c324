import { v3ToFlat } from '../../../rules/live/flat-event.ts';
import { PLATFORM_LABEL } from '../../../rules/platforms.ts';
import { guard } from '../../lib/guard.ts';
import type { Services } from '../../services.ts';
import type { ConnectionEntry } from '../connections.ts';
import type { LiveConnection } from '../live-connection.ts';
import { describeErr } from './failures.ts';

/** Hands what viewers do, on any platform, to the one road of live events. */
export function createLiveEvents(
  services: Pick<Services, 'emitters' | 'gifts' | 'log' | 'viewers'>,
  isNews: (line: string) => boolean,
) {
  return function wireViewerEvents(connection: LiveConnection, username: string, entry: ConnectionEntry): void {
    const { gifts, log, viewers } = services;
    const { platform } = entry;
    const handlers = {
      chat: viewers.handleChatEvent,
      like: viewers.handleLikeEvent,
      follow: viewers.handleFollowEvent,
      gift: gifts.handleGiftEvent,
      subscribe: viewers.handleSubscribeEvent,
      share: viewers.handleShareEvent,
      member: viewers.handleMemberEvent,
    };
    for (const [name, handle] of Object.entries(handlers)) {
      connection.on(name, (sent: unknown) =>
        guard(log, platform, () => handle(username, entry.setId, v3ToFlat(sent, platform))),
      );
    }
    connection.on('error', (error: unknown) => {
      const line = `⚠️ ${PLATFORM_LABEL(platform)}エラー: ${describeErr(error)}`;
      if (isNews(line)) services.emitters.emitLog(line, username);
    });
  };
}
