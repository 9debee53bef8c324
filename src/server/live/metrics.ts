import type { MetricsSnapshot } from '../../rules/overlay/overlay-payload.ts';
import { DEFAULT_OVERLAY_SETTINGS } from '../../rules/overlay/overlay-settings.ts';
import { numberOr } from '../../rules/values.ts';
import { guard } from '../lib/guard.ts';
import type { Services } from '../services.ts';

/**
 * Win, goal and the other numbers on the smart bar. What a game reports and what was added by hand or by a rule are
 * kept apart and shown as their sum, so that the game's next report doesn't wipe the streamer's changes.
 */
export interface Metrics {
  buildMetricsSnapshot(setId: number | null): MetricsSnapshot;
  /** Shows the goal in the game, and celebrates when it is reached for the first time. */
  checkGoalAchieved(setId: number): void;
  applyCounterDelta(setId: number | null, kind: CounterKind, amount: unknown): void;
  /** Makes the shown number equal the value. */
  applyCounterSet(setId: number | null, kind: CounterKind, value: unknown): void;
  /** A new live: its totals begin anew. The next push shows it. */
  resetTiktokData(): void;
  resetGoalDelta(setId: number): void;
  resetWin(setId: number): void;
  /** The win and the goal that the overlays show. */
  countersOf(setId: number): Record<CounterKind, number>;
  /**
   * A number that a game or one of its plugins reports, by its key. A win or a goal is the shown set's, the size of the
   * frame that of the running game server.
   */
  reportNumber(key: string, value: number, adds: boolean): void;
  /** Where the set's PC game listens for counts, null when the set has none. */
  gameCountUrl(setId: number): string | null;
}

export type CounterKind = 'win' | 'goal';

/** The PC games that leave their counts to this system, and where each listens on this machine. */
export const GAME_COUNT_URL = new Map([['quakefold', 'http://localhost:54320/action/']]);

export function createMetrics(
  services: Pick<
    Services,
    | 'connections'
    | 'db'
    | 'emitters'
    | 'gameTexts'
    | 'live'
    | 'log'
    | 'mcPool'
    | 'overlayData'
    | 'overlayPush'
    | 'rcon'
    | 'screenEffects'
  >,
): Metrics {
  /** Sets whose goal is reached and celebrated. */
  const goalAchieved = new Set<number>();

  type SetNumber = 'win' | 'winDelta' | 'goal' | 'goalDelta' | 'frameW' | 'frameH';
  const keyOf = (setId: number, name: SetNumber) => `set:${setId}:${name}`;
  const numberOf = (setId: number | null, name: SetNumber) =>
    setId === null ? undefined : services.live.metricsStore.get(keyOf(setId, name));

  const winOf = (setId: number | null) => (numberOf(setId, 'win') ?? 0) + (numberOf(setId, 'winDelta') ?? 0);

  /** Null while only the set's looks have a goal. */
  function ownGoalOf(setId: number | null): number | null {
    const reported = numberOf(setId, 'goal') ?? null;
    const added = numberOf(setId, 'goalDelta') ?? 0;
    return added === 0 ? reported : (reported ?? goalOfLooks(setId)) + added;
  }

  function goalOfLooks(setId: number | null): number {
    const looks = setId === null ? null : services.overlayData.resolveOverlayProfile(setId)?.settings;
    return (looks ?? DEFAULT_OVERLAY_SETTINGS).winGoal;
  }

  const goalOf = (setId: number) => ownGoalOf(setId) ?? goalOfLooks(setId);

  /**
   * On a full disk the numbers go on until the server ends. A rule that counts must run to its end: the commands after
   * the count are paid for.
   */
  function store(write: (db: Services['db']) => void) {
    guard(services.log, 'live', () => write(services.db));
  }

  function restoreNumbers() {
    const { db, live } = services;
    const tables = [
      { name: 'goalDelta', label: 'goal-adjust', read: () => db.getAllGoalDeltas() },
      { name: 'win', label: 'win', read: () => db.getAllWins() },
      { name: 'winDelta', label: 'winDelta', read: () => db.getAllWinDeltas() },
    ] as const;
    const setsWithWins = new Set<number>();
    for (const { name, label, read } of tables) {
      try {
        for (const { set_id: setId, value } of read()) {
          if (value === 0) continue;
          live.metricsStore.set(keyOf(setId, name), value);
          if (name !== 'goalDelta') setsWithWins.add(setId);
        }
      } catch (error) {
        console.error(`[${label}] 起動時復元に失敗:`, error);
      }
    }
    // A restart must not celebrate a second time.
    try {
      for (const setId of setsWithWins) {
        const goal = goalOf(setId);
        if (goal > 0 && winOf(setId) >= goal) goalAchieved.add(setId);
      }
    } catch (error) {
      console.error('[goalAchieved] 起動時ラッチ復元に失敗:', error);
    }
  }

  const metrics: Metrics = {
    buildMetricsSnapshot(setId) {
      const { connections, live } = services;
      // The clock runs on until the next live begins, and before it the stream must not show yesterday's.
      const isOver = connections.connections.size === 0 && live.isLastLiveLongAgo();
      const startedAt = isOver ? null : live.getStartedAt();
      const viewers = live.getViewersNow();
      return {
        ...Object.fromEntries([...live.metricsStore].filter(([key]) => !key.startsWith('set:'))),
        'tiktok.uptimeSec': startedAt === null ? 0 : Math.max(0, Math.floor((Date.now() - startedAt) / 1000)),
        winCurrent: winOf(setId),
        goalCurrent: ownGoalOf(setId),
        frameW: numberOf(setId, 'frameW') ?? null,
        frameH: numberOf(setId, 'frameH') ?? null,
        ...(viewers !== null && { 'tiktok.viewers': viewers }),
      };
    },

    checkGoalAchieved(setId) {
      const win = winOf(setId);
      const goal = goalOf(setId);
      if (!Number.isFinite(goal) || goal <= 0) return;
      const achieved = win >= goal;
      services.gameTexts.showGoalTitle(win, goal, achieved);
      if (!achieved) {
        goalAchieved.delete(setId);
      } else if (!goalAchieved.has(setId)) {
        goalAchieved.add(setId);
        // Which of the two a server knows depends on its plugin.
        for (const command of ['litesandpour clearcelebrate', 'sandpour clearcelebrate']) {
          void services.rcon.sendViaRcon([command], 1, 0, null, { silent: true, canWait: true });
        }
        services.gameTexts.showClearTitle();
        services.emitters.emitLog(`🎉 全クリア達成（セット ${setId}）clearcelebrate 発火`);
      }
    },

    applyCounterDelta(setId, kind, amount) {
      const added = numberOr(amount, 0);
      if (!setId || added === 0) return;
      const name = kind === 'win' ? 'winDelta' : 'goalDelta';
      const total = (numberOf(setId, name) ?? 0) + added;
      services.live.metricsStore.set(keyOf(setId, name), total);
      store((db) => (kind === 'win' ? db.setWinDelta(setId, total) : db.setGoalDelta(setId, total)));
      console.log(`[counter] ${keyOf(setId, name)} += ${added} → ${total}`);
      metrics.checkGoalAchieved(setId);
      services.overlayPush.relayNotify();
    },

    applyCounterSet(setId, kind, value) {
      // Older steps were saved with an empty value, which means nothing and not 0.
      const target = value === '' ? null : numberOr(value, null);
      if (!setId || target === null) return;
      const shown = kind === 'win' ? winOf(setId) : goalOf(setId);
      metrics.applyCounterDelta(setId, kind, Math.round(target) - shown);
    },

    resetTiktokData() {
      services.live.clearTotals();
      services.screenEffects.forgetFires();
    },

    resetGoalDelta(setId) {
      store((db) => db.deleteGoalDelta(setId));
      services.live.metricsStore.delete(keyOf(setId, 'goalDelta'));
      services.overlayPush.relayNotify();
    },

    resetWin(setId) {
      store((db) => {
        db.deleteWin(setId);
        db.deleteWinDelta(setId);
      });
      services.live.metricsStore.delete(keyOf(setId, 'win'));
      services.live.metricsStore.delete(keyOf(setId, 'winDelta'));
      goalAchieved.delete(setId);
      services.overlayPush.relayNotify();
    },

    countersOf: (setId) => ({ win: winOf(setId), goal: goalOf(setId) }),

    reportNumber(key, value, adds) {
      const { live, mcPool, overlayData } = services;
      const name = key.slice(key.lastIndexOf('.') + 1);
      const isCounter = name === 'win' || name === 'goal';
      const isFrame = name === 'frameW' || name === 'frameH';
      const running = isFrame ? mcPool.getRunningManager()?.setId : null;
      const setId = isCounter || isFrame ? (running ?? overlayData.resolveOverlaySetId()) : null;
      const storedKey = setId !== null && (isCounter || isFrame) ? keyOf(setId, name) : key;
      const total = value + (adds ? (live.metricsStore.get(storedKey) ?? 0) : 0);
      live.metricsStore.set(storedKey, total);
      if (setId !== null && name === 'win') {
        store((db) => db.setWin(setId, total));
        metrics.checkGoalAchieved(setId);
      }
      services.overlayPush.relayNotify();
    },

    gameCountUrl(setId) {
      const rules = JSON.stringify(services.db.getActionsForSet(setId));
      return [...GAME_COUNT_URL.values()].find((address) => rules.includes(address)) ?? null;
    },
  };
  restoreNumbers();
  return metrics;
}
