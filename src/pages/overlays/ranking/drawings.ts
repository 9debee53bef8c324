/*
 * Turns SVG markup into the small drawings of a ranking. The silhouette and the crowns are parsed
 * once, while the module loads, and handed out as clones, because a node can stand in only one
 * place at a time. The metric's icon is parsed anew for each call.
 */
import type { RankingMetric } from '../../../rules/overlay/overlay-payload.ts';
import { ICONS } from '../shared/icons.ts';

const BUBBLE =
  '<svg viewBox="0 0 24 24" fill="currentColor" aria-hidden="true"><path d="M7 3h10a5 5 0 0 1 5 5v5a5 5 0 0 1-5 5h-5.6l-5 3.7a1 1 0 0 1-1.6-.8v-3.4A5 5 0 0 1 2 13V8a5 5 0 0 1 5-5z"/></svg>';

const METRIC_ICONS: Record<RankingMetric, [markup: string, className: string]> = {
  gift: [ICONS.coin, 'coin-svg'],
  like: [ICONS.heart, 'rank-heart'],
  comment: [BUBBLE, 'rank-bubble'],
};

const SILHOUETTE = parse(
  '<svg viewBox="0 0 44 44" aria-hidden="true"><circle cx="22" cy="22" r="22" fill="#3a3a40"/><circle cx="22" cy="17" r="7" fill="#aaa"/><path d="M9 38a13 12 0 0 1 26 0z" fill="#aaa"/></svg>',
  'avatar badge',
);

/** The crowns of the first three: fill, rim and jewel. */
const CROWNS = [
  ['#FFC107', '#B8860B', '#ff5b81'],
  ['#D9DAE2', '#85868F', '#6bb7ff'],
  ['#D98A45', '#8A5220', '#7ee787'],
].map(([fill, rim, jewel]) =>
  parse(
    `<svg viewBox="0 0 24 16" aria-hidden="true"><path d="M2.6 15 1 4.4l6 3.8L12 1l5 7.2 6-3.8L21.4 15z" fill="${fill}" stroke="${rim}" stroke-linejoin="round"/><circle cx="12" cy="11" r="2" fill="${jewel}"/></svg>`,
    'crown',
  ),
);

export function metricIcon(metric: RankingMetric): Node {
  return parse(...METRIC_ICONS[metric]);
}

/** Stands for a viewer without a picture. */
export function makeBadge(): Element {
  return SILHOUETTE.cloneNode(true) as Element;
}

/** Nothing from the fourth rank on. */
export function makeCrown(rank: number): Node | undefined {
  // Ranks count from 1: rank 1 takes index 0, while rank 4 finds no entry at index 3 and gives
  // undefined.
  return CROWNS[rank - 1]?.cloneNode(true);
}

function parse(markup: string, className: string): Element {
  const holder = document.createElement('div');
  holder.innerHTML = markup;
  const drawing = holder.firstElementChild as Element;
  // The className of an SVG element is read-only, so the class goes in as an attribute, replacing
  // one that the markup may bring.
  drawing.setAttribute('class', className);
  return drawing;
}
