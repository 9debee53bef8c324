import { withCommas } from '../../../rules/text.ts';
import { clamp } from '../../../rules/values.ts';
import type { RankingEntry } from '../shared/page-faces.ts';
import { makeAvatar } from './avatar.ts';
import { makeCrown, metricIcon } from './drawings.ts';
import { look } from './look.ts';
import { metric, totalOf } from './metric.ts';

/** A row or a podium card, and what moves in it. */
export interface Place {
  element: HTMLElement;
  /** Null: nobody has this rank yet. */
  viewer: string | null;
  value: number;
  /** What its number reads now, while it counts up to the value. */
  shown: number;
  number: Text;
  gauge?: HTMLElement | undefined;
  /** When its number last rose. */
  roseAt: number;
}

const ICON = metricIcon(metric);

/** In the layout "tier": the size of the number by rank, and the width that it has there. */
const TIER_SIZES: readonly [size: number, width: number][] = [
  [20, 132],
  [16, 98],
  [16, 98],
];
const TIER_SMALL: [size: number, width: number] = [14, 72];

/** `most`: the first one's value, which fills the gauge. */
export function makeRow(rank: number, entry: RankingEntry | undefined, most: number): Place {
  const isTier = look.rankLayout === 'tier';
  const value = totalOf(entry);
  const number = document.createTextNode(numberText(value));
  const coin = makeValue(number);
  if (isTier) fitValue(coin, value, ...(TIER_SIZES[rank - 1] ?? TIER_SMALL));

  const gauge = look.rankShowGauge ? makeGauge(value, most) : undefined;
  const crown = isTier ? makeCrown(rank) : undefined;
  const mark = crown ?? (look.rankShowNumber && make(look.rankShowAvatar ? 'rankno' : 'rankno inline', String(rank)));
  const element = make(
    `row ${rank <= 3 ? `rank-${rank}` : 'rank-other'}${entry ? '' : ' placeholder'}${look.rankShowAvatar ? '' : ' no-avatar'}`,
    gauge && make('gclip', gauge),
    look.rankShowAvatar ? make('avwrap', makeAvatar(entry), mark) : mark,
    make('meta', makeName(entry), coin),
  );
  return { element, viewer: viewerKey(entry), value, shown: value, number, gauge, roseAt: Number.NEGATIVE_INFINITY };
}

export function makePodiumCard(rank: number, entry: RankingEntry | undefined): Place {
  const value = totalOf(entry);
  const number = document.createTextNode(numberText(value));
  const coin = makeValue(number);
  // Without the space beside the cards, between them and in them.
  fitValue(coin, value, rank === 1 ? 17 : 15, (look.rankWidth - 16 - 12) / 3 - 10);
  const element = make(
    `pcard rank-${rank}${entry ? '' : ' placeholder'}`,
    rank === 1 && makeCrown(1),
    look.rankShowAvatar && make('avwrap', makeAvatar(entry)),
    look.rankShowNumber && make('rankno pr', `${rank}位`),
    makeName(entry),
    coin,
  );
  return { element, viewer: viewerKey(entry), value, shown: value, number, roseAt: Number.NEGATIVE_INFINITY };
}

/** The same person in two drawings. Sample viewers have no id. */
function viewerKey(entry: RankingEntry | undefined): string | null {
  return entry ? String(entry.viewerId || entry.nickname || '') : null;
}

function makeName(entry: RankingEntry | undefined): HTMLElement {
  const name = make('name', entry?.nickname || entry?.viewerId || '');
  // Only the samples have names in the page's language.
  name.toggleAttribute('data-no-i18n', Boolean(entry?.viewerId));
  return inTextColor(name);
}

function makeValue(number: Text): HTMLElement {
  return inTextColor(make('coin', make('coin-ico', ICON.cloneNode(true)), number));
}

export function numberText(value: number): string {
  return ` ${withCommas(value)}`;
}

/**
 * Makes a long number smaller, so that it stays in its card. By the count of its characters, for the font may not be
 * there yet; the icon is as wide as 1.3 of them.
 */
function fitValue(coin: HTMLElement, value: number, size: number, width: number): void {
  const fitting = Math.floor(width / ((withCommas(value).length + 1.3) * 0.62));
  if (fitting < size) coin.style.fontSize = `${Math.max(9, fitting)}px`;
}

function makeGauge(value: number, most: number): HTMLElement | undefined {
  if (value <= 0 || most <= 0) return undefined;
  const share = clamp((value / most) * 100, 3, 100);
  const gauge = make(share >= 99.5 ? 'gauge full' : 'gauge');
  gauge.style.width = `${share.toFixed(1)}%`;
  return gauge;
}

function inTextColor(element: HTMLElement): HTMLElement {
  element.style.color = look.rankTextColor;
  return element;
}

export function make(className: string, ...children: (Node | string | false | undefined)[]): HTMLElement {
  const element = document.createElement('div');
  element.className = className;
  for (const child of children) if (child) element.append(child);
  return element;
}
