import { dataAddress } from '../shared/address.ts';
import type { GiftListData } from '../shared/page-faces.ts';
import { ask } from '../shared/poll.ts';

/** Some hosts don't have the route. */
const DATA_GIVEUP = 2;

/** Refusals in a row. */
let dataMiss = 0;

/**
 * Brings a list that polls back in step after a spin. Elsewhere the server pushes what is new, and what it would answer
 * here may be another set.
 */
export async function fetchAndRender(): Promise<void> {
  if (window.__OVERLAY_NO_AUTOPOLL === true || dataMiss >= DATA_GIVEUP) return;
  const answer = await ask(dataAddress());
  if (answer.kind === 'data') {
    dataMiss = 0;
    window.OverlayCore?.render?.(answer.data as GiftListData);
  } else if (answer.kind === 'refused' && ++dataMiss === DATA_GIVEUP) {
    console.info(
      '[roulette] /api/overlay/data が使えないため回転後の再取得を止めました（このホストでは overlay:update で描き直されます）',
    );
  }
}
