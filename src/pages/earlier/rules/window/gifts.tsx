import { refreshGifts } from '../../../editor/rules/gifts/gift-list.ts';
import { showGiftRegion } from '../../../editor/rules/gifts/gift-region.ts';
import { GiftWindow } from '../../../editor/rules/gifts/window/index.ts';
import { ask } from '../../../editor/saving/request.ts';

const ROUTE = '/api/gift-region';

/** Is drawn once in the page. The region of its gifts is kept by the server, for whoever else shows gifts. */
export function RuleGifts() {
  return <GiftWindow load={bringUp} keepRegion={keepRegion} restMs={30_000} />;
}

/** The window shows the gifts that are known already, and this brings the newest. */
async function bringUp() {
  const answer = await ask<{ region?: string }>('GET', ROUTE);
  if (answer.ok && answer.data.region) showGiftRegion(answer.data.region);
  await refreshGifts(false);
}

function keepRegion(region: string) {
  showGiftRegion(region);
  void ask('POST', ROUTE, { body: { region } });
}
