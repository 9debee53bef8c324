import { numberOr } from '../../rules/values.ts';
import type { CounterKind, Services } from '../services.ts';

/** The streamer's own corrections of a set's win and goal, wherever they were made. */
export interface Counters {
  resetWin(setId: number, origin: Origin): void;
  /** Takes back what was added to the goal. */
  resetGoal(setId: number, origin: Origin): void;
  /** False when there is nothing to add: an unreadable amount, or 0 once it is rounded. */
  adjust(setId: number, kind: CounterKind, amount: unknown, origin: Origin): boolean;
}

/** Who asked, for the line in the log. */
export interface Origin {
  /** Whose open pages show the line too. */
  username?: string;
  /** Follows the set's name: "・会員サイトから". */
  note?: string;
}

export function createCounters(services: Pick<Services, 'emitters' | 'metrics' | 'overlayData'>): Counters {
  function tell(change: string, setId: number, { username, note = '' }: Origin) {
    services.emitters.emitLog(`${change}しました（セット ${services.overlayData.setLabel(setId)}${note}）`, username);
  }

  return {
    resetWin(setId, origin) {
      services.metrics.resetWin(setId);
      tell('🏆 win をリセット', setId, origin);
    },
    resetGoal(setId, origin) {
      services.metrics.resetGoalDelta(setId);
      tell('🎯 ゴールをリセット', setId, origin);
    },
    adjust(setId, kind, amount, origin) {
      const added = Math.round(numberOr(amount, 0));
      if (added === 0) return false;
      services.metrics.applyCounterDelta(setId, kind, added);
      tell(`✏️ ${kind} を ${added > 0 ? '+' : ''}${added} 補正`, setId, origin);
      return true;
    },
  };
}
