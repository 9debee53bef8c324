import type { OverlayProfile } from '../../rules/records.ts';
import { numberOr } from '../../rules/values.ts';
import type { Services } from '../services.ts';
import type { OpenSets } from './open-sets.ts';

/** Where the page's slot numbers lead: they are the places of a set's profiles, the site's or those here. */
export interface Slots {
  /** Null for a slot that isn't there. */
  findProfile(setId: number, slot: unknown): OverlayProfile | null;
}

export function createSlots({ db }: Pick<Services, 'db'>, openSets: OpenSets): Slots {
  return {
    findProfile(setId, slot) {
      const siteSet = openSets.isSiteMode() ? db.getLocalSetRemoteId(setId) : null;
      if (siteSet === null) return db.getOverlayProfiles(setId)[numberOr(slot, -1)] ?? null;
      const row = db.findOverlayProfileByRemoteId(db.overlayRemoteKey(siteSet, slot));
      return row && db.getOverlayProfileById(row.id);
    },
  };
}
