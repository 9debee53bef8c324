import type { Express, Response } from 'express';
import { errorText } from '../../../common/error-text.ts';
import type { SandpourView } from '../../../rules/devices/game-server.ts';
import { textOf } from '../../../rules/text.ts';
import { asRecord } from '../../../rules/values.ts';
import { sleep } from '../../lib/sleep.ts';
import type { Services } from '../../services.ts';
import {
  parseReplies,
  READ_COMMANDS,
  RESET_COMMANDS,
  SETTINGS,
  type SettingValue,
  summaryOf,
  writeCommands,
} from './sandpour-settings.ts';

/**
 * The in-game settings of the plugin with which viewers fill the streamer's frame. The plugin keeps them; for a server
 * that is stopped, changes are reserved and reach it at its next start.
 */
export interface Sandpour {
  /** The settings as the editor shows them. A server that can't be reached counts as stopped. */
  read(setId: number): Promise<SandpourView>;
  /** Changes a setting now or, while the server is stopped, at its next start. */
  change(setId: number, key: string, value: SettingValue): Promise<SandpourView>;
  /** The set's server runs: hands it what was reserved. Never fails. */
  applySandpourReservations(setId: number): Promise<void>;
  /** The frame gets its first size again at the next start. False for a set without the plugin. */
  reserveFrameReset(setId: number): boolean;
}

type Stored = Readonly<Record<string, unknown>>;

const ATTEMPTS = 5;
const ATTEMPT_PAUSE_MS = 2000;

export function createSandpour(services: Pick<Services, 'db' | 'log' | 'mcPool' | 'rcon' | 'realtime'>): Sandpour {
  const getSandpourCache = (setId: number) => stored(`sandpour_cache:${setId}`);
  const getSandpourReservation = (setId: number) => stored(`sandpour_reservation:${setId}`);

  function stored(key: string): Stored {
    try {
      return asRecord(JSON.parse(services.db.getSetting(key) ?? ''));
    } catch {
      return {};
    }
  }

  function setSandpourReservation(setId: number, reservation: Stored) {
    services.db.setSetting(`sandpour_reservation:${setId}`, JSON.stringify(reservation));
  }

  function _isSetRunning(setId: number): boolean {
    return services.mcPool.getRunningManager()?.setId === setId;
  }

  /** Null when the server can't be reached. */
  async function readSandpourSettings(setId: number): Promise<SandpourView | null> {
    const { ok, lines } = await services.rcon.readRconLines(READ_COMMANDS, { quietOk: true });
    const found = parseReplies(lines.map(({ response }) => response));
    // A server on its way down leaves questions unanswered. That doesn't mean that the plugin is missing.
    if (!ok || (!found && lines.some(({ failed }) => failed))) return null;
    const cache = found ? { available: true, ...found.settings } : { available: false };
    services.db.setSetting(`sandpour_cache:${setId}`, JSON.stringify(cache));
    if (!found) return { running: true, available: false };
    return { running: true, available: true, prefix: found.prefix, ...found.settings };
  }

  function _stoppedResponse(setId: number): SandpourView {
    const cache = getSandpourCache(setId);
    if (cache.available !== true) return { running: false, available: false };
    return { running: false, available: true, cache, reservation: getSandpourReservation(setId) };
  }

  /** False when the server can't be reached, and when another set's has taken its place. */
  async function handOver(setId: number): Promise<boolean> {
    if (!_isSetRunning(setId)) return false;
    const reserved = getSandpourReservation(setId);
    const changes = Object.entries(reserved).flatMap(([key, value]) => writeCommands(key, value));
    const commands = reserved.reset ? [...RESET_COMMANDS, ...changes] : changes;
    // The console opens a moment after the server is ready. What it hasn't taken must not count as done.
    if (commands.length > 0 && !(await services.rcon.readRconLines(commands)).ok) return false;
    const settings = await readSandpourSettings(setId);
    if (!settings) return false;

    setSandpourReservation(setId, {});
    if (commands.length > 0 && settings.available) {
      tell(setId, `⚙ ゲーム内設定の予約を適用しました（${summaryOf(reserved)}）`);
    }
    services.realtime.send('mc', 'pluginSettingsChanged', { setId });
    return true;
  }

  function tell(setId: number, msg: string) {
    services.realtime.send('mc', 'mcServerLog', { setId, msg });
  }

  return {
    async read(setId) {
      const settings = _isSetRunning(setId) ? await readSandpourSettings(setId) : null;
      return settings ?? _stoppedResponse(setId);
    },

    async change(setId, key, value) {
      if (_isSetRunning(setId)) {
        await services.rcon.readRconLines(writeCommands(key, value));
        return (await readSandpourSettings(setId)) ?? { running: true, available: false };
      }
      if (getSandpourCache(setId).available === true) {
        setSandpourReservation(setId, { ...getSandpourReservation(setId), [key]: value });
      }
      return _stoppedResponse(setId);
    },

    async applySandpourReservations(setId) {
      try {
        for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
          if (attempt > 1) await sleep(ATTEMPT_PAUSE_MS);
          if (await handOver(setId)) return;
        }
        if (Object.keys(getSandpourReservation(setId)).length > 0) {
          tell(setId, '⚙ ゲーム内設定の予約の適用に失敗しました（次回起動時に再試行）');
        }
      } catch (error) {
        services.log.warn('mc', errorText(error));
      }
    },

    reserveFrameReset(setId) {
      if (getSandpourCache(setId).available !== true) return false;
      setSandpourReservation(setId, { ...getSandpourReservation(setId), reset: true });
      return true;
    },
  };
}

/** The editor's card of in-game settings. */
export function mountSandpour(app: Express, services: Pick<Services, 'gate' | 'sandpour'>): void {
  const address = '/api/mc-server/plugin-settings';

  app.get(address, services.gate.requireAuth, async ({ query }, response) => {
    const setId = Number.parseInt(textOf(query.setId), 10);
    if (Number.isNaN(setId)) response.json({ running: false, available: false });
    else await answer(response, services.sandpour.read(setId));
  });

  app.post(address, services.gate.requireAuth, async ({ body }, response) => {
    const setId = Number.parseInt(textOf(body?.setId), 10);
    const key = textOf(body?.key);
    const setting = SETTINGS.get(key);
    const value = setting?.take(body.value) ?? null;
    if (Number.isNaN(setId)) response.status(400).json({ error: 'setId が必要です' });
    else if (!setting) response.status(400).json({ error: '不明な設定キーです' });
    else if (value === null) response.status(400).json({ error: setting.refusal });
    else await answer(response, services.sandpour.change(setId, key, value), 409);
  });

  /** `nobody`: the status when there is nobody to ask, neither the plugin nor what it last said. */
  async function answer(response: Response, asked: Promise<SandpourView>, nobody = 200) {
    try {
      const view = await asked;
      response.status(view.running || view.available ? 200 : nobody).json(view);
    } catch (error) {
      response.status(500).json({ error: errorText(error) });
    }
  }
}
