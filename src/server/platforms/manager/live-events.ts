import { v3ToFlat } from '../../../rules/flat-event.ts';
import { guard } from '../../lib/guard.ts';
import type { Services } from '../../services.ts';
import type { LiveConnection } from '../live-connection.ts';
import { describeErr } from './failures.ts';
import type { LiveRequest } from './index.ts';

const ERROR_PAUSE_MS = 60_000;

/** Hands what viewers do, on any platform, to the one road of live events. */
export function createLiveEvents(services: Pick<Services, 'emitters' | 'gifts' | 'log' | 'viewers'>) {
  const errorsShown = new Map<string, number>();

  /** Offline, a reader can fail every few seconds with the same words. */
  function showError(error: unknown, username: string) {
    const now = Date.now();
    for (const [text, at] of errorsShown) if (now - at >= ERROR_PAUSE_MS) errorsShown.delete(text);
    const text = describeErr(error);
    if (errorsShown.has(text)) return;
    errorsShown.set(text, now);
    services.emitters.emitLog(`⚠️ TikTokエラー: ${text}`, username);
  }

  return function wireViewerEvents(connection: LiveConnection, { username, platform, setId }: LiveRequest): void {
    const { gifts, log, viewers } = services;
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
        guard(log, platform, () => handle(username, setId, v3ToFlat(sent, platform))),
      );
    }
    connection.on('error', (error: unknown) => showError(error, username));
  };
}
