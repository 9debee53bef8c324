import type { WebRoulette } from '../../../rules/editor-records.ts';
import { asList, asRecord } from '../../../rules/values.ts';
import type { Services } from '../../services.ts';
import type { Routes } from '../route.ts';

/** What a rule can be made of: gifts, pictures, games and roulettes. */
export function choiceRoutes({ db, images }: Pick<Services, 'db' | 'images'>): Routes {
  return {
    /** Gifts that only this streamer's viewers can send. */
    'GET /api/gifts/mine': { failed: { gifts: [], error: 'gifts unreachable' } },
    /** Gifts by their ids that no list has any more. */
    'GET /api/gifts/lookup': {
      failed: { gifts: [], error: 'gifts unreachable' },
      answer: ({ gifts }) => ({ gifts: asList(gifts).map((gift) => ({ ...asRecord(gift), retired: true })) }),
    },

    'GET /api/web/images/manifest': () => images.getMergedImageManifest(),
    'GET /api/web/send-games': {},

    'GET /api/web/roulettes': {
      set: 'told',
      failed: { roulettes: [], error: 'roulettes unreachable' },
      local({ setId }) {
        const roulettes = setId === null ? [] : db.getRoulettesForSet(setId);
        return {
          roulettes: roulettes.map(({ id, name, color, mode, display, items }): WebRoulette => {
            return { id, name, color, mode, display, items, gifts: db.getRouletteGifts(id) };
          }),
        };
      },
    },
  };
}
