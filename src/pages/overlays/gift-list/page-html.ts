import { type CellLook, cellHtml, flagColorOf } from './cell.ts';
import type { ListRow } from './roulette-items.ts';
import type { Settings } from './settings.ts';
import type { FlagPage } from './state.ts';

/** The markup of one page of the list, whose flag gives it its colour. `marks`: its class and other attributes. */
export type PageHtml = (slice: readonly ListRow[], flag: FlagPage | undefined, marks: string) => string;

export function pageDrawer(settings: Settings, perRow: number, rowWidth: number): PageHtml {
  const look: CellLook = {
    ovfClass: settings.hideActionImageOverflow === false ? '' : ' overflow-hidden',
    showName: settings.showFunctionName !== false,
    sideLayout: settings.cellLayout === 'side',
    showActImg: settings.actionImageEnabled !== false,
    flagOn: settings.flagFrameColor === true,
  };
  const rowHtml = (row: readonly ListRow[]) => {
    // A short last row fills the width too.
    const columns =
      settings.expandLastItem && row.length < perRow
        ? `width:${rowWidth}px;grid-template-columns:repeat(${row.length},minmax(0,1fr))`
        : `grid-template-columns:repeat(${perRow},var(--item-width))`;
    return `<div class="grid" style="${columns}">${row.map((cell) => cellHtml(cell, look)).join('')}</div>`;
  };
  return (slice, flag, marks) => {
    const color = flag && flagColorOf(flag);
    const frame = color ? ` style="--flag-frame:${color}"` : '';
    return `<div ${marks}${frame}><div class="rows">${slicesOf(slice, perRow).map(rowHtml).join('')}</div></div>`;
  };
}

export function slicesOf(rows: readonly ListRow[], size: number): ListRow[][] {
  return Array.from({ length: Math.ceil(rows.length / size) }, (_, slice) =>
    rows.slice(slice * size, (slice + 1) * size),
  );
}
