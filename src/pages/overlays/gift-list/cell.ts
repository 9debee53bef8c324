import { textOf } from '../../../rules/text.ts';
import { hexColor, isLightHex } from '../shared/colors.ts';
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
      ? `<span class="flag-tag" style="background:${color};color:${isLightHex(color) ? '#111' : '#fff'}">${esc(a.flagName)}</span>`
      : '';
  const frame = color && ` style="--flag-frame:${color}"`;
  return `<div class="cell${ovfClass}"${cellMarks(a)}${frame}><i class="qvt-top"></i><div class="imgwrap${sideLayout ? ' side' : ''}">${tag}${pictures}</div>${nameOf(a, showName)}</div>`;
}

/** What tells the roulette's light which cell this is. */
export function cellMarks({ giftName, triggerType }: ListRow): string {
  const gift = giftName == null ? '' : ` data-gift-name="${esc(giftName)}"`;
  return gift + (triggerType ? ` data-trigger-type="${esc(triggerType)}"` : '');
}

/** Empty for an item without a picture: the icon of a gift would be wrong. */
export function pictureOf(a: ListRow): string {
  return a.rouletteItem && !a.giftImg ? '' : triggerIconHtml(a);
}

/** An item without a picture shows its name always, or its cell would be blank. */
export function nameOf(a: ListRow, showName: boolean): string {
  if (!showName && !(a.rouletteItem && !a.giftImg)) return '';
  const ems = emsOf(textOf(a.name ?? ''));
  // Only long ones are ever cut, for that costs the browser something at each change of page.
  return `<div class="name${ems > 16 ? ' long' : ''}" style="--ems:${ems}">${esc(a.name)}</div>`;
}

/** About how wide a text is, in letters of full width. */
function emsOf(text: string): number {
  return Math.max(1, text.replace(/[ -\u02ff]/g, '').length + text.replace(/[^ -\u02ff]/g, '').length * 0.6);
}

/** Empty unless it is a colour that a style can take. */
export function flagColorOf(a: { flagColor?: string | null }): string {
  return hexColor(a.flagColor);
}
