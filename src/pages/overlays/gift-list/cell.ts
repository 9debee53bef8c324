import { textOf } from '../../../rules/text.ts';
import { hexColor, inkOn } from '../shared/colors.ts';
import { esc } from '../shared/text.ts';
import type { ListRow } from './roulette-items.ts';
import { triggerIconHtml } from './trigger-icon.ts';

/** What all cells of a drawing have in common. */
export interface CellLook {
  /** " overflow-hidden" or empty. */
  ovfClass: string;
  showName: boolean;
  /** The two pictures stand side by side, not one over the other. */
  sideLayout: boolean;
  showActImg: boolean;
  /** Frames in the colour of the rule's flag. */
  flagOn: boolean;
}

/** One rule of the list, or one item of a roulette. */
export function cellHtml(a: ListRow, { ovfClass, showName, sideLayout, showActImg, flagOn }: CellLook): string {
  const trigger = pictureOf(a);
  const own = showActImg && a.actionImage ? `<img class="action-img" src="${esc(a.actionImage)}" alt="">` : '';
  const pictures = sideLayout
    ? `${own && `<div class="side-action">${own}</div>`}<div class="side-gift${own ? '' : ' solo'}">${trigger}</div>`
    : trigger + own;

  const color = flagOn ? flagColorOf(a) : '';
  const tag =
    color && a.flagName
      ? `<span class="flag-tag" style="background:${color};color:${inkOn(color)}">${esc(a.flagName)}</span>`
      : '';
  const frame = color && `;--flag-frame:${color}`;
  const wrapped = `<div class="imgwrap${sideLayout ? ' side' : ''}">${tag}${pictures}</div>`;
  return cellAround(a, wrapped, { kind: ovfClass, showName, style: frame });
}

/** A cell of any kind: the pictures, the name, and what tells the roulette's light which cell this is. */
export function cellAround(
  a: ListRow,
  pictures: string,
  { kind, showName, style = '' }: { kind: string; showName: boolean; style?: string },
): string {
  const gift = a.giftName == null ? '' : ` data-gift-name="${esc(a.giftName)}"`;
  const type = a.triggerType ? ` data-trigger-type="${esc(a.triggerType)}"` : '';
  // A roulette's item without a picture is all name, or it would be nearly blank.
  const isText = a.rouletteItem && !a.giftImg;
  const isNamed = showName || isText;
  const ems = isNamed ? emsOf(textOf(a.name ?? '')) : 0;
  // Two lines always hold 9 letters. Only longer names are ever cut, for that costs something at each change of page.
  const name = isNamed ? `<div class="name${ems > 9 ? ' long' : ''}">${esc(a.name)}</div>` : '';
  // The words in it are the streamer's own.
  return `<div class="cell${kind}${isText ? ' all-name' : ''}" data-no-i18n${gift}${type} style="--ems:${ems}${style}"><i class="qvt-top"></i>${pictures}${name}</div>`;
}

/** Empty for an item without a picture: the icon of a gift would be wrong. */
export function pictureOf(a: ListRow): string {
  return a.rouletteItem && !a.giftImg ? '' : triggerIconHtml(a);
}

/** About how wide a text is, in letters of full width. */
function emsOf(text: string): number {
  return Math.max(1, text.replace(/[ -\u02ff]/g, '').length + text.replace(/[^ -\u02ff]/g, '').length * 0.6);
}

/** Empty unless it is a colour that a style can take. */
export function flagColorOf(a: { flagColor?: string | null }): string {
  return hexColor(a.flagColor);
}
