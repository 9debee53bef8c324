/** Fills the database in `USER_DATA` without a pause until it is killed: a pull, a copied set, a saved rule. */
import type { Config } from '../src/server/config.ts';
import { openDatabase } from '../src/server/database/index.ts';

const RULES = 20;

const db = openDatabase({ config: { USER_DATA: process.env.USER_DATA ?? '', MEMBER_SITE_URL: '' } as Config });
write();
process.send?.('writing', () => {
  for (;;) write();
});

function write() {
  const revision = db.getSyncCursor() + 1;
  db.together(() => {
    db.applySyncPull(answer(`${revision}`), console.error);
    db.setSyncCursor(revision);
  });
  const copy = db.copyActionSet(db.findSetByRemoteId('1')?.id ?? 0);
  const [first] = db.getActionsForSet(copy ?? 0);
  db.saveActionV2(null, { setId: copy, insertAfterId: first?.id, name: 'saved' });
}

/** Every row of the set changes at once, so a half stored answer shows. */
function answer(name: string) {
  return {
    sets: [{ id: 1, name, active_overlay_slot: 0 }],
    overlay_settings: [0, 1, 2, 3, 4].map((slot) => ({ set_id: 1, slot, name })),
    roulettes: [{ id: 1, set_id: 1, name, gifts: [name, 'Rose', 'Lion'] }],
    actions: Array.from({ length: RULES }, (_, id) => ({
      id,
      set_id: 1,
      name,
      sort_order: id + 1,
      params_json: { steps: [{ type: 'roulette', rouletteTagId: 1 }] },
    })),
  };
}
