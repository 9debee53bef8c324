import type { RouletteBoard } from '../../../rules/overlay/overlay-payload.ts';
import type { GiftListData } from '../shared/page-faces.ts';

/** A roulette whose items stand in the list only while it spins gets a board in the list's place. */
export function showBoard(eligible: readonly unknown[]): void {
  const found = itemTagOf(eligible);
  if (!found || found.tag.display === 'always') return;
  window.OverlayCore?.render?.({ ...found.data, __rouletteBoard: found.tag.id });
}

/** The roulette that spins items of its own, and the data that it is part of. Nothing when it spins gifts. */
function itemTagOf([first]: readonly unknown[]): { tag: RouletteBoard; data: GiftListData } | null {
  const id = /^__ri:([^:]+):\d+$/.exec(String(first))?.[1];
  const data = id === undefined ? null : window.OverlayCore?.baseData?.();
  const tag = data?.settings?.rouletteItems?.find((board) => String(board.id) === id);
  return data && tag ? { tag, data } : null;
}
