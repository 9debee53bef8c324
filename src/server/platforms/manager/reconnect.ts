import { PLATFORM_LABEL, type Platform } from '../../../rules/platforms.ts';
import type { Services } from '../../services.ts';
import type { LiveRequest } from './index.ts';

/**
 * Brings dropped connections back, and never for ever: six attempts with growing pauses, and only a connection that has
 * held for 30 s starts the count anew. An attempt is one connect, which tries once and tells nobody how it ended. So
 * whatever is decided later replaces the cycle's record, and an attempt goes on only while the record is still its own.
 */
export interface Reconnect {
  /** For the streamer's only connection, which has dropped. */
  scheduleAppReconnect(request: LiveRequest): void;
  /** For a platform that dropped while others go on. Without a primary it waits: it would become the primary itself. */
  scheduleExtraReconnect(request: LiveRequest): void;
  /** The primary retry goes on as an extra's, for another platform is the primary now. */
  retryAsExtra(username: string): void;
  /** It also ends what was to bring the platform back as an extra. */
  markAppReconnectStable(username: string, platform: Platform): void;
  markExtraReconnectStable(username: string, platform: Platform): void;
  clearAppReconnect(username: string): void;
  clearExtraReconnect(username: string, platform: Platform): void;
  clearAllReconnects(username: string): void;
}

const APP_RECONNECT = { baseMs: 3000, factor: 2, maxMs: 60_000, maxAttempts: 6 };
const APP_RECONNECT_STABLE_MS = 30_000;
const EXTRA_WAIT_MS = 5000;
const EXTRA_WAIT_MAX = 60;
/** So that programs that lost their lines together don't all come back together. */
const JITTER = 0.2;

interface Cycle {
  readonly request: LiveRequest;
  /** Scheduled so far. */
  readonly attempts: number;
  readonly waits: number;
  readonly timer: NodeJS.Timeout;
}

export function createReconnect(services: Pick<Services, 'connectionManager' | 'connections' | 'emitters'>): Reconnect {
  /** One for a user's primary, one for each extra platform. */
  const cycles = new Map<string, Cycle>();
  const extraKey = (username: string, platform: Platform) => `${username}|${platform}`;

  /** The cycle's next step, in place of the one that was pending. */
  function arm(key: string, cycle: Omit<Cycle, 'timer'>, delay: number, step: () => void) {
    clearTimeout(cycles.get(key)?.timer);
    cycles.set(key, { ...cycle, timer: setTimeout(step, delay) });
  }

  function forget(key: string) {
    clearTimeout(cycles.get(key)?.timer);
    cycles.delete(key);
  }

  function giveUp(key: string, { username }: LiveRequest, line: string) {
    forget(key);
    services.emitters.emitLog(line, username);
  }

  function markStable(key: string) {
    const cycle = cycles.get(key);
    if (cycle) arm(key, cycle, APP_RECONNECT_STABLE_MS, () => forget(key));
  }

  async function attempt(key: string, scheduleNext: (request: LiveRequest) => void) {
    const mine = cycles.get(key);
    if (!mine) return;
    await services.connectionManager.connectTikTokCore(mine.request);
    if (cycles.get(key) === mine) scheduleNext(mine.request);
  }

  function attemptExtra(key: string) {
    const cycle = cycles.get(key);
    if (!cycle) return;
    const { request, waits } = cycle;
    if (services.connections.primaryOf(request.username)) {
      void attempt(key, reconnect.scheduleExtraReconnect);
    } else if (waits < EXTRA_WAIT_MAX) {
      arm(key, { ...cycle, waits: waits + 1 }, EXTRA_WAIT_MS, () => attemptExtra(key));
    } else {
      const label = PLATFORM_LABEL(request.platform);
      giveUp(
        key,
        request,
        `❌ ${label} に繋ぎ直せませんでした（主の配信が戻らないため）。もう一度「接続」を押してください`,
      );
    }
  }

  const reconnect: Reconnect = {
    scheduleAppReconnect(request) {
      const key = request.username;
      const attempts = (cycles.get(key)?.attempts ?? 0) + 1;
      if (attempts > APP_RECONNECT.maxAttempts) {
        giveUp(key, request, '❌ 再接続できませんでした（手動で接続し直してください）');
        return;
      }
      const count = `${attempts}回目/${APP_RECONNECT.maxAttempts}`;
      services.emitters.emitLog(`接続が切れました。自動で再接続しています（${count}）…`, request.username);
      arm(key, { request, attempts, waits: 0 }, backOff(attempts), () => attempt(key, reconnect.scheduleAppReconnect));
    },

    scheduleExtraReconnect(request) {
      const label = PLATFORM_LABEL(request.platform);
      const key = extraKey(request.username, request.platform);
      const { attempts: before = 0, waits = 0 } = cycles.get(key) ?? {};
      const attempts = before + 1;
      if (attempts > APP_RECONNECT.maxAttempts) {
        const line = `❌ ${label} に繋ぎ直せませんでした。もう一度「接続」を押してください（ほかの配信は続いています）`;
        giveUp(key, request, line);
        return;
      }
      const count = `${attempts}回目/${APP_RECONNECT.maxAttempts}`;
      services.emitters.emitLog(`🔁 ${label} に自動で繋ぎ直しています（${count}）…`, request.username);
      arm(key, { request, attempts, waits }, backOff(attempts), () => attemptExtra(key));
    },

    retryAsExtra(username) {
      const cycle = cycles.get(username);
      forget(username);
      if (cycle) reconnect.scheduleExtraReconnect(cycle.request);
    },

    markAppReconnectStable(username, platform) {
      markStable(username);
      forget(extraKey(username, platform));
    },
    markExtraReconnectStable: (username, platform) => markStable(extraKey(username, platform)),
    clearAppReconnect: (username) => forget(username),
    clearExtraReconnect: (username, platform) => forget(extraKey(username, platform)),
    clearAllReconnects(username) {
      for (const [key, { request }] of cycles) if (request.username === username) forget(key);
    },
  };
  return reconnect;
}

/** The pause before an attempt, the first of which is 1: about 3, 6, 12, 24, 48 and 60 s. */
function backOff(attempt: number): number {
  const { baseMs, factor, maxMs } = APP_RECONNECT;
  const pause = Math.min(maxMs, baseMs * factor ** (attempt - 1));
  return Math.round(pause * (1 + JITTER * (2 * Math.random() - 1)));
}
