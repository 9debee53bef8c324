import { numberOr } from '../../rules/values.ts';
import type { Services } from '../services.ts';

/**
 * Which set a request of the page is about. While the member site answers, the page knows sets by the site's ids, else
 * by the ones here.
 */
export interface OpenSets {
  /** The streamer can turn the member site off: then the program answers from what it has. */
  isSiteMode(): boolean;
  /** A set's id here, by the id that the page knows. Null for one that is gone or hasn't arrived yet. */
  findSet(pageId: unknown): number | null;
}

export function createOpenSets(services: Pick<Services, 'config' | 'db' | 'log'>): OpenSets {
  const sets: OpenSets = {
    isSiteMode: () => services.config.AUTH_TOKEN !== '' && services.db.getSetting('newmode_disabled') !== '1',

    findSet(pageId) {
      const { db, log } = services;
      if (!sets.isSiteMode()) {
        const id = numberOr(pageId, 0);
        return Number.isInteger(id) && id > 0 && db.getActionSetById(id) ? id : null;
      }
      const row = db.findSetByRemoteId(pageId);
      if (row && row.deleted_at === null) return row.id;
      log.log('web-relay', `セット ${pageId} は${row ? '削除されています' : 'まだ届いていません'}`);
      return null;
    },
  };
  return sets;
}
