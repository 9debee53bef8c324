import { randomUUID } from 'node:crypto';
import { errorText } from '../../lib/guard.ts';
import { sleep } from '../../lib/sleep.ts';
import type { Services } from '../../services.ts';
import { LOGIN_LIMIT_MS, openRconConnection, type RconConnection } from './rcon-connection.ts';
import { classifyRconError, rconErrorText, rconReplyProblem } from './rcon-replies.ts';

/**
 * The one road to the running Minecraft server. Every call has a connection of its own, so nothing orders the
 * commands of one call against another's. No operation ever fails.
 */
export interface Rcon {
  /** What the game server has to be started with. */
  readonly RCON_PASSWORD: string;
  /**
   * Sends the commands in order, `times` passes with a pause between them, and tells the streamer how each went.
   * `silent` is for decorations: they go to the log file only, and wait while paid commands want to connect. False
   * when no connection could be made: nothing was sent then, and nothing is tried again.
   */
  sendViaRcon(
    commands: string[],
    times: number,
    intervalMs: number,
    username?: string | null,
    options?: { silent?: boolean },
  ): Promise<boolean>;
  /** Sends each command once for the sake of its reply. `quietOk` keeps successes out of the log. */
  readRconLines(commands: string[], options?: { quietOk?: boolean }): Promise<RconRead>;
  /** Makes a command run as the player, at the player's place. Slashes at its start go. */
  wrapAtPlayer(command: string, player: string | null): string;
}

export interface RconRead {
  /** Whether a connection was made. */
  ok: boolean;
  /** One for each command, in order; none without a connection. */
  lines: RconLine[];
}

export interface RconLine {
  cmd: string;
  /** Empty when the server had nothing to say, and when the command failed. */
  response: string;
  failed: boolean;
}

/**
 * A Java server lets 50 connections wait to be taken and drops the rest, and one gift opens up to four. A connection
 * that is logged in holds no place: it may stay open for minutes.
 */
const MOST_LOGINS = 8;

export function createRcon(services: Pick<Services, 'config' | 'db' | 'emitters' | 'health' | 'log'>): Rcon {
  const password = services.config.RCON_PASSWORD || keptPassword(services);
  services.log.addSecret(password);

  let loggingIn = 0;
  const waiting = { paid: [] as (() => void)[], silent: [] as (() => void)[] };

  async function logIn(kind: keyof typeof waiting): Promise<RconConnection> {
    if (loggingIn < MOST_LOGINS) loggingIn++;
    else await new Promise<void>((resolve) => waiting[kind].push(resolve));
    try {
      return await openRconConnection(services.config.RCON_HOST, password);
    } finally {
      // Whoever is next takes over the place.
      const next = waiting.paid.shift() ?? waiting.silent.shift();
      if (next) next();
      else loggingIn--;
    }
  }

  /** Runs one list of commands. When its connection is lost, the rest of the list gets a new one. */
  async function openLine(kind: keyof typeof waiting) {
    let connection = await logIn(kind);
    let refusal: unknown;
    let refusedAt = Number.NEGATIVE_INFINITY;

    async function reconnect() {
      // A long list doesn't wait for a dead server again and again.
      if (Date.now() - refusedAt < LOGIN_LIMIT_MS) throw refusal;
      try {
        connection = await logIn(kind);
      } catch (error) {
        refusal = error;
        refusedAt = Date.now();
        throw error;
      }
    }

    return {
      async run(command: string): Promise<{ response: string; error: string | null; ms: number }> {
        const sentAt = Date.now();
        try {
          if (!connection.open) await reconnect();
          const response = await connection.run(command);
          return { response, error: null, ms: Date.now() - sentAt };
        } catch (reason) {
          const error = rconErrorText(reason);
          const ms = Date.now() - sentAt;
          services.log.log('rcon', `失敗 ${ms}ms: ${command} - ${error}`);
          // Thousands of commands may fail without a wait between them.
          await new Promise((resolve) => setImmediate(resolve));
          return { response: '', error, ms };
        }
      },
      close: () => connection.close(),
    };
  }

  /** Counts and logs a connection that could not be made; gives the reason. */
  function notConnected(error: unknown, operation: 'exec' | 'read', extent: string): string {
    const code = classifyRconError(error);
    const detail = rconErrorText(error);
    services.health.healthCountError(code);
    const title = operation === 'exec' ? '接続失敗' : '接続失敗(read)';
    services.emitters.rconLogThrottled(`${title}[${code}]: ${detail}（${extent}）`, `${operation}:${code}`);
    return detail;
  }

  return {
    RCON_PASSWORD: password,

    async sendViaRcon(commands, times, intervalMs, username, { silent = false } = {}) {
      const tell = (message: string) => {
        if (!silent) services.emitters.emitLog(message, username ?? undefined);
      };
      let line: Awaited<ReturnType<typeof openLine>>;
      try {
        line = await openLine(silent ? 'silent' : 'paid');
      } catch (error) {
        const detail = notConnected(error, 'exec', `cmds=${commands.length}件 times=${times}`);
        tell(
          `⚠️ Minecraftサーバーが起動していません（スキップ）: ${detail}（サーバー起動完了前の可能性があります。起動完了後に再度ギフトが来れば実行されます）`,
        );
        return false;
      }

      for (let pass = 1; pass <= times; pass++) {
        for (const command of commands) {
          const { response, error, ms } = await line.run(command);
          if (error !== null) {
            tell(`⚠️ コマンドに失敗しました: ${command} - ${error}`);
            continue;
          }
          if (silent) services.log.log('rcon', `OK ${ms}ms: ${command}`);
          const problem = rconReplyProblem(response);
          if (problem) {
            services.log.log('rcon', `効いていない可能性: ${command} ← 返事: ${response.slice(0, 200)}`);
            tell(`⚠️ 実行しましたが効いていないようです: ${command} ← ${problem}`);
          } else {
            tell(`⚡ 実行: ${command}（${ms}ms）`);
          }
        }
        if (pass < times && intervalMs > 0) await sleep(intervalMs);
      }
      line.close();
      return true;
    },

    async readRconLines(commands, { quietOk = false } = {}) {
      let line: Awaited<ReturnType<typeof openLine>>;
      try {
        // Paid commands depend on what is read: whether the player is there.
        line = await openLine('paid');
      } catch (error) {
        notConnected(error, 'read', `cmds=${commands.length}件`);
        return { ok: false, lines: [] };
      }
      const lines: RconLine[] = [];
      for (const cmd of commands) {
        const { response, error, ms } = await line.run(cmd);
        if (error === null && !quietOk) services.log.log('rcon', `OK ${ms}ms: ${cmd}`);
        lines.push({ cmd, response, failed: error !== null });
      }
      line.close();
      return { ok: true, lines };
    },

    wrapAtPlayer(command, player) {
      const bare = command.replace(/^[\s/]+/, '');
      return player ? `asplayer ${player} ${bare}` : bare;
    },
  };
}

/** Made once and then kept, so that a game server left over from an earlier start still answers. */
function keptPassword({ db, log }: Pick<Services, 'db' | 'log'>): string {
  const kept = db.getSetting('rcon_password');
  if (kept) return kept;
  const password = randomUUID();
  try {
    db.setSetting('rcon_password', password);
  } catch (error) {
    // It still serves until the next start; the game server is told at each of its own.
    log.warn('rcon', errorText(error));
  }
  return password;
}
