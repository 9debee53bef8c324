import { numberOr } from '../../rules/values.ts';
import { isSiteMode } from '../lib/site-mode.ts';
import type { Services } from '../services.ts';

/** Which set a request of the page is about. */
export interface OpenSets {
  isSiteMode(): boolean;
  /** A set's id here, by the id that the page knows. Null for one that is gone or hasn't arrived yet. */
  findSet(pageId: unknown): number | null;
  /** Also one that was made on the phone a moment ago: then it is fetched first. */
  bringSet(pageId: unknown): Promise<number | null>;
  /** Also of one that the site has made and whose arrival has failed: what is stored for it here waits for it. */
  awaitSet(pageId: unknown): number | null;
}

export function createOpenSets(services: Pick<Services, 'config' | 'db' | 'log' | 'sitePull'>): OpenSets {
  const sets: OpenSets = {
    isSiteMode: () => isSiteMode(services),

    findSet(pageId) {
      const { db, log } = services;
      if (!sets.isSiteMode()) {
        const id = numberOr(pageId, 0);
        return Number.isInteger(id) && id > 0 && db.getActionSetById(id) ? id : null;
      }
      const row = db.findSetByRemoteId(pageId);
      if (row && db.getActionSetById(row.id)) return row.id;
      const isDeleted = row?.deleted_at && row.rev !== null;
      log.log('web-relay', `セット ${pageId} は${isDeleted ? '削除されています' : 'まだ届いていません'}`);
      return null;
    },

    async bringSet(pageId) {
      const setId = sets.findSet(pageId);
      if (setId !== null || !sets.isSiteMode()) return setId;
      await services.sitePull.syncPullOnce('set-open');
      return sets.findSet(pageId);
    },

    awaitSet: (pageId) => (sets.isSiteMode() ? services.db.awaitSet(pageId) : sets.findSet(pageId)),
  };
  return sets;
}
