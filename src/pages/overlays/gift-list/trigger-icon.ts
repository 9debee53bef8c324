import { COIN_SOURCES, type CoinSource } from '../../../rules/matching/trigger-match.ts';
import { coinTierColor } from '../../../rules/overlay/coin-tiers.ts';
import { textOf } from '../../../rules/text.ts';
import { isRecord, numberOr } from '../../../rules/values.ts';
import { COIN_MARK } from '../shared/coin-marks.ts';
import { ICONS } from '../shared/icons.ts';
import { esc } from '../shared/text.ts';
import type { ListRow } from './roulette-items.ts';

/** In the word's own colours, as the editor draws it too. */
const SUB_BADGE =
  '<svg viewBox="0 0 24 24" aria-hidden="true"><rect x="1" y="5.5" width="22" height="13" rx="3" fill="#f2b51f"/><path d="M1 9.2V8.5a3 3 0 0 1 3-3h16a3 3 0 0 1 3 3v.7z" fill="#ffe27a"/><path d="M1 15.6v-.1 0a3 3 0 0 0 3 3h16a3 3 0 0 0 3-3v.1z" fill="#cf8f0f"/><text x="12" y="15.3" text-anchor="middle" font-family="Arial Black, Arial, sans-serif" font-weight="900" font-size="8" fill="#1f1400">SUB</text><path d="M4.2 2.2l.9 2.2 2.2.9-2.2.9-.9 2.2-.9-2.2-2.2-.9 2.2-.9z" fill="#fffdf2"/></svg>';

/** Counts an emoji as one, whatever it is made of. */
const LETTERS = new Intl.Segmenter();

/** The picture of what sets a rule off. */
export function triggerIconHtml(a: ListRow): string {
  const picture = a.giftImg ? `<img class="gift-img" src="${esc(a.giftImg)}" alt="">` : '';
  switch (a.triggerType) {
    case 'like':
      return likeHtml(a);
    case 'follow':
      return tile('ico-follow', ICONS.userPlus);
    case 'chat':
    case 'comment':
      return commentHtml(a);
    case 'gift':
      return coinCellHtml(a) || picture || tile('ico-gift', ICONS.gift);
    case 'subscribe':
      return picture || tile('ico-sub', SUB_BADGE);
    default:
      return picture || tile('ico-custom', ICONS.star);
  }
}

/** `more` stands beside the icon, for the band over the list takes the icon alone. */
function tile(kind: string, icon: string, wrap = '', more = ''): string {
  return `<div class="no-gift ico-only${wrap}"><span class="ico ${kind}">${icon}</span>${more}</div>`;
}

function likeHtml({ mode, count }: ListRow): string {
  const likes = numberOr(count, 0);
  const badge = likes >= 2 ? `<span class="like-count">${likes}</span>` : '';
  return tile(`ico-heart ${mode === 'total' ? 'ico-like-total' : 'ico-like-user'}`, ICONS.heart, ' like-wrap', badge);
}

function commentHtml({ keyword }: ListRow): string {
  const word = textOf(keyword ?? '');
  const length = [...LETTERS.segment(word)].length;
  const size = length <= 3 ? 'cl-lg' : length <= 5 ? 'cl-md' : length <= 8 ? 'cl-sm' : 'cl-xs';
  const label = word && `<span class="comment-label ${size}">${esc(word)}</span>`;
  return tile('ico-comment', ICONS.message, ' comment-wrap', label);
}

/** For a rule on the price of a gift: the price. Empty for every other, one on the stream's total too. */
function coinCellHtml(a: ListRow): string {
  const data = isRecord(a.triggerData) ? a.triggerData : {};
  if (data.giftMode !== 'coin' || (data.coinMode ?? 'unit_range') !== 'unit_range') return '';
  const source = COIN_SOURCES.find((known) => known === data.coinSource) ?? 'tiktok';
  const min = boundOf(data.min);
  const max = boundOf(data.max);
  const digits = Math.max(...[min, max].map((bound) => String(bound ?? '').length));
  return `<div class="no-gift coin-cell" style="--tier:${coinTierColor(source, min ?? max)}"><span class="cband">${COIN_MARK[source]}</span><span class="cnums" style="--digits:${digits}">${boundsHtml(min, max, source)}</span></div>`;
}

function boundOf(value: unknown): number | null {
  return value === '' ? null : numberOr(value, null);
}

function boundsHtml(min: number | null, max: number | null, source: CoinSource): string {
  if (min === null && max === null) return `<span class="csuf">${source === 'superchat' ? '¥' : '*'}</span>`;
  if (max === null) return `<span class="c1">${min}</span><span class="csuf">+</span>`;
  if (min === null) return `<span class="csuf">≤</span><span class="c1">${max}</span>`;
  if (min === max) return `<span class="c1">${min}</span>`;
  return `<span class="cn">${min}</span><span class="crule"></span><span class="cn">${max}</span>`;
}
