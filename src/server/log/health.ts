import type { Services } from '../services.ts';

/** Counts what goes wrong and writes it into the session log: one line for a bad minute, silence for good ones. */
export interface Health {
  /** Counts an error by its code; none counts as "unknown". */
  healthCountError(code: string | undefined): void;
  /** Counts one question for the players online on the Minecraft server. */
  healthCountRconList(ok: boolean): void;
  /** Writes a line when the scope ("MC", "tiktok:<user>") is in another state than last time. */
  logStateTransition(scope: string, state: string): void;
  /** Closes one minute. */
  emitHealthSummary(): void;
}

/** How often the server closes an interval. */
export const HEALTH_SUMMARY_MS = 60_000;

/** After so many quiet intervals one line says that all is well. */
const HEALTH_QUIET_TICKS = 30;

export function createHealth(services: Pick<Services, 'log'>): Health {
  // These cover the time since the last line written, so a summary may count quiet minutes before its own.
  let rconListOk = 0;
  let rconListNg = 0;
  const errByCode = new Map<string, number>();

  let rconConsecFail = 0;
  let rconFailSince = 0;
  let healthQuietStreak = 0;
  const states = new Map<string, { state: string; since: number }>();

  function writeAndReset(line: string) {
    services.log.log('health', line);
    healthQuietStreak = 0;
    rconListOk = 0;
    rconListNg = 0;
    errByCode.clear();
  }

  return {
    healthCountError(code) {
      const key = code || 'unknown';
      errByCode.set(key, (errByCode.get(key) ?? 0) + 1);
    },

    healthCountRconList(ok) {
      if (ok) {
        rconListOk++;
        rconConsecFail = 0;
      } else {
        rconListNg++;
        if (rconConsecFail === 0) rconFailSince = performance.now();
        rconConsecFail++;
      }
    },

    logStateTransition(scope, state) {
      const now = performance.now();
      const last = states.get(scope);
      if (last?.state === state) return;
      const before = last ? `${last.state} (${fmtElapsed(now - last.since)})` : 'なし';
      services.log.log('health', `${scope} ${state}←${before}`);
      states.set(scope, { state, since: now });
    },

    emitHealthSummary() {
      // The server has stopped, and nobody asks it any more.
      if (rconListNg === 0) rconConsecFail = 0;
      if (errByCode.size === 0 && rconConsecFail === 0) {
        healthQuietStreak++;
        if (healthQuietStreak < HEALTH_QUIET_TICKS) return;
        const asked = rconListOk > 0 || rconListNg > 0;
        writeAndReset(`生存確認: 異常なし（直近30分${asked ? `・rcon-list ok=${rconListOk}` : ''}）`);
        return;
      }
      const parts = [`rcon-list ok=${rconListOk} ng=${rconListNg}`];
      if (errByCode.size > 0) {
        parts.push(`err ${Array.from(errByCode, ([code, count]) => `${code}=${count}`).join(' ')}`);
      }
      if (rconConsecFail > 0) {
        parts.push(`rcon連続失敗 継続${fmtElapsed(performance.now() - rconFailSince)}/${rconConsecFail}回`);
      }
      writeAndReset(`${HEALTH_SUMMARY_MS / 1000}s ${parts.join(' | ')}`);
    },
  };
}

/** A duration as short as a log line wants it: 350ms, 2.3s, 12m, 1h3m. */
export function fmtElapsed(ms: number): string {
  if (ms < 1000) return `${Math.floor(ms)}ms`;
  if (ms < 60_000) return `${(ms / 1000).toFixed(1)}s`;
  const minutes = Math.floor(ms / 60_000);
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h${minutes % 60}m`;
}
