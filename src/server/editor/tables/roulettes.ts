import type { WebRoulette } from '../../../rules/editor/rules.ts';
import { cutText, textOf } from '../../../rules/text.ts';
import { numberOr } from '../../../rules/values.ts';
import type { Services } from '../../services.ts';
import { type Asked, Refusal, type Routes } from '../route.ts';
import { looksIn } from './flags.ts';

const DONE = { success: true };

/** The roulettes of the open set. */
export function rouletteRoutes({ db }: Pick<Services, 'db'>): Routes {
  function rouletteOf({ params }: Asked): number {
    const roulette = db.getRouletteById(numberOr(params.id, 0));
    if (!roulette) throw new Refusal(404, { error: 'not found' });
    return roulette.id;
  }

  return {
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
    'POST /api/web/roulettes': {
      set: 'told',
      pull: 'roulette-create',
      body: looksIn,
      local(asked) {
        if (asked.setId === null) throw new Refusal(409, { error: 'アクティブなセットがありません' });
        const { name, color } = looksIn(asked);
        const id = db.createRoulette(asked.setId, name, color);
        return { id, roulette: { id, name, color, gifts: [] } };
      },
    },
    'POST /api/web/roulettes/reorder': {
      set: 'known',
      pull: 'roulette-order',
      local({ body }) {
        db.reorderRoulettes(body.ids);
        return DONE;
      },
    },
    'POST /api/web/roulettes/:id': {
      set: 'known',
      pull: 'roulette-update',
      body: (asked) => ({ ...asked.body, ...looksIn(asked) }),
      local(asked) {
        const id = rouletteOf(asked);
        const { name, color } = looksIn(asked);
        const { mode, display, items } = { ...db.getRouletteById(id), ...asked.body };
        db.together(() => {
          db.updateRoulette(id, name, color);
          db.setRouletteItems(id, mode, display, items);
        });
        return DONE;
      },
    },
    'POST /api/web/roulettes/:id/gift': {
      set: 'known',
      pull: 'roulette-gift',
      first(asked) {
        if (!giftIn(asked)) throw new Refusal(400, { error: 'giftName required' });
      },
      body: (asked) => ({ giftName: giftIn(asked), on: Boolean(asked.body.on) }),
      local(asked) {
        const id = rouletteOf(asked);
        if (asked.body.on) db.addRouletteGift(id, giftIn(asked));
        else db.removeRouletteGift(id, giftIn(asked));
        return DONE;
      },
    },
    'DELETE /api/web/roulettes/:id': {
      set: 'known',
      pull: 'roulette-delete',
      local(asked) {
        db.deleteRoulette(rouletteOf(asked));
        return DONE;
      },
    },
  };
}

function giftIn({ body }: Asked): string {
  return cutText(textOf(body.giftName ?? '').trim(), 100);
}
