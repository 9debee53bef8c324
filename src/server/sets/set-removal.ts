import { numberOr } from '../../rules/values.ts';
import type { Services } from '../services.ts';

/** What happens to a set's game when the streamer deletes the set. */
export interface SetRemoval {
  /**
   * Deletes the set with its rules, its game server and its world. What isn't the number of a set that is there deletes
   * nothing.
   */
  deleteSet(setId: unknown): Promise<void>;
  /** The set is gone already. Ends its game server in order, in the middle of a game too, and deletes its folder. */
  deleteServer(setId: number): Promise<void>;
}

export function createSetRemoval(services: Pick<Services, 'db' | 'gameServers' | 'mcPool'>): SetRemoval {
  return {
    async deleteSet(given) {
      const { db, gameServers, mcPool } = services;
      const setId = numberOr(given, 0);
      if (!Number.isInteger(setId) || setId <= 0 || !db.getActionSetById(setId)) return;
      // Until the game has ended, the viewers' gifts still reach it.
      await mcPool.stopAndWait(setId);
      db.deleteActionSet(setId);
      await gameServers.removeServersForDeletedSets([setId]);
    },

    async deleteServer(setId) {
      await services.mcPool.stopAndWait(setId);
      await services.gameServers.removeServersForDeletedSets([setId]);
    },
  };
}
