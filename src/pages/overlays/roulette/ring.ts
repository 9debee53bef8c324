import { normalizeGiftName } from '../../../rules/matching/trigger-match.ts';

/** One of the cells that the light runs over. */
export interface RingEntry {
  cell: HTMLElement;
  /** Normalised, for the list and the roulette may have it from different catalogues. Or the key of an item. */
  giftName: string;
  /** Counted from 0. */
  page: number;
  /** Pages of one flag have one colour. */
  flag: string;
}

/** Page by page, as the list shows them. When nothing is eligible, every gift is. */
export function collectCells(track: HTMLElement, eligible: ReadonlySet<unknown>): RingEntry[] {
  const pages = track.querySelectorAll<HTMLElement>(':scope > .page:not([data-clone])');
  return Array.from(pages).flatMap((element, page) => {
    const flag = flagOf(element, page);
    const cells = element.querySelectorAll<HTMLElement>('.cell[data-gift-name][data-trigger-type="gift"]');
    return Array.from(cells, (cell) => ({
      cell,
      giftName: normalizeGiftName(cell.dataset.giftName),
      page,
      flag,
    })).filter(({ giftName }) => eligible.size === 0 || eligible.has(giftName));
  });
}

function flagOf(page: HTMLElement, index: number): string {
  return page.style.getPropertyValue('--flag-frame').trim() || `page${index}`;
}
