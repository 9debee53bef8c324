import { element, type GiftListData } from '../shared/page-faces.ts';
import { applyFitScale, measureMaxHeight } from './fit.ts';
import { buildFlagPages, renderFlagProgress, renderFlagTabs } from './flags.ts';
import { applySettings } from './look.ts';
import { applyMultiplier } from './multiplier.ts';
import { pageDrawer, slicesOf } from './page-html.ts';
import {
  clearPageTimer,
  endPause,
  finishSnap,
  postPageInfo,
  postRemeasure,
  restartPageTimer,
  showPage,
  stayOn,
  syncPagesHeight,
} from './pages.ts';
import { whenPicturesCome } from './pictures.ts';
import { type ListRow, rouletteItemActions } from './roulette-items.ts';
import { DEFAULTS, type Settings, settingsInForce } from './settings.ts';
import { renderSplit } from './split.ts';
import { state } from './state.ts';

const VALID_TRANSITIONS = ['slide', 'fade', 'none', 'slide-up', 'zoom', 'flip', 'slide-fade'];

/** The drawing on show. A list that is drawn anew each moment never gets to its next page. */
let onShow = '';
let isBoardOnShow = false;
let hiddenTimer: ReturnType<typeof setTimeout> | undefined;

/**
 * Draws what the server or a host has sent, as often as they like: what is on show already stays as it is. While a
 * roulette spins or shows its board, the list waits and only the multiplier follows.
 */
export function render(data: GiftListData): void {
  if (isSpinning() || (isBoardOnShow && data.__rouletteBoard == null)) state.pendingData = data;
  else drawList(data);
  // The board of a roulette is a copy of older data.
  if (data.__rouletteBoard == null) applyMultiplier(data.giftMultiplier);
}

/** A light runs over the cells, so they must stay. */
export function isSpinning(): boolean {
  return document.body.classList.contains('roulette-spinning');
}

/** The list alone: the multiplier may have changed since the data came. */
export function drawList(data: GiftListData): void {
  const board = data.__rouletteBoard ?? null;
  state.lastData = data;
  if (board === null) {
    state.baseData = data;
    state.pendingData = null;
  }
  const settings = settingsInForce();
  applySettings(settings);

  const drawing = drawingOf(data, settings);
  if (drawing === onShow) {
    postPageInfo();
    return;
  }
  onShow = '';
  clearPageTimer();
  element('empty')?.classList.remove('on');
  const rows = rowsOf(data, settings);
  if (rows.length === 0) showNothing();
  else if (settings.layout === 'split-lr') renderSplit(rows, settings);
  else drawPages(rows, settings);
  if (isHidden()) measureAgain();
  onShow = drawing;
  isBoardOnShow = board !== null;
}

/**
 * All that the list is made from, as a text, for hosts may change one object in place. The live's numbers, which change
 * all the time, are no part of it.
 */
function drawingOf({ settings: own, actions, __rouletteBoard: board }: GiftListData, settings: Settings): string {
  return JSON.stringify([settings, own?.rouletteItems, actions, board]);
}

export function resumeAuto(): void {
  const next = state.pendingData ?? (isBoardOnShow ? state.baseData : null);
  if (next) drawList(next);
  endPause();
}

/** Blank, and nothing of what was shown comes back. */
export function clearDisplay(): void {
  clearPageTimer();
  blank();
  element('empty')?.classList.remove('on');
  state.lastData = null;
  state.baseData = null;
  state.pendingData = null;
}

function rowsOf({ settings: own, actions, __rouletteBoard: board }: GiftListData, settings: Settings): ListRow[] {
  const items = own?.rouletteItems;
  const rows =
    board == null
      ? [...(actions ?? []), ...rouletteItemActions(items, null, 'always')].filter((row) => row.listHidden !== true)
      : rouletteItemActions(items, board);
  if (!settings.hideRepeats) return rows;
  const listed = new Set<string>();
  return rows.filter(({ giftName, name }) => {
    const key = giftName || `__${name}`;
    return !listed.has(key) && listed.add(key);
  });
}

function showNothing(): void {
  blank();
  state.curTotal = 1;
  state.curPage = 0;
  postPageInfo();
  element('empty')?.classList.toggle('on', !window.__OVERLAY_HIDE_EMPTY);
}

function blank(): void {
  finishSnap();
  for (const id of ['track', 'flagtabs', 'flagprogress'] as const) element(id)?.replaceChildren();
  for (const id of ['fit', 'bg', 'pages', 'track'] as const) {
    const box = element(id);
    if (box) Object.assign(box.style, { width: '', height: '', transform: '' });
  }
  element('fit')?.removeAttribute('data-max-height');
  state.hasClone = false;
  state.flagTabMeta = null;
  state.curContentWidth = 0;
  state.splitMode = false;
  onShow = '';
  isBoardOnShow = false;
}

function drawPages(rows: readonly ListRow[], settings: Settings): void {
  const fit = element('fit');
  const pages = element('pages');
  const track = element('track');
  if (!fit || !pages || !track) return;
  finishSnap();
  if (state.splitMode) fit.style.height = '';
  state.splitMode = false;

  const perRow = atLeast(1, settings.itemsPerRow || DEFAULTS.itemsPerRow);
  const itemWidth = atLeast(20, settings.itemWidth || DEFAULTS.itemWidth);
  const perPage = perRow * atLeast(1, settings.rowsPerPage || DEFAULTS.rowsPerPage);
  const rowWidth = itemWidth * perRow + atLeast(0, settings.itemGap) * (perRow - 1);
  for (const box of [fit, pages, track]) box.style.width = `${rowWidth}px`;
  state.curContentWidth = rowWidth;
  applyFitScale();

  const byFlag = settings.layout === 'flag-rotation' ? buildFlagPages(rows, perPage) : null;
  const slices = byFlag?.pages ?? slicesOf(rows, perPage);
  state.flagTabMeta = byFlag?.meta ?? null;
  state.curTotal = slices.length;
  if (state.curPage >= slices.length) state.curPage = 0;
  state.curTransition = VALID_TRANSITIONS.includes(settings.pageTransition) ? settings.pageTransition : 'slide';
  state.hasClone = state.curTransition === 'slide' && slices.length > 1;
  document.body.dataset.transition = state.curTransition;
  renderFlagTabs(state.flagTabMeta ?? []);
  renderFlagProgress();

  const pageHtml = pageDrawer(settings, perRow, rowWidth);
  const drawn = slices.map((slice, page) =>
    pageHtml(slice, byFlag?.meta[page], page === state.curPage ? 'class="page active"' : 'class="page"'),
  );
  if (state.hasClone) drawn.push(pageHtml(slices[0] ?? [], byFlag?.meta[0], 'class="page" data-clone="1"'));
  track.innerHTML = drawn.join('');

  stayOn(track, state.curPage);
  measureMaxHeight();
  const scale = (innerWidth / rowWidth).toFixed(4);
  const drawnWidth = fit.getBoundingClientRect().width;
  console.log(`[overlay] contentWidth = ${rowWidth}, viewport = ${innerWidth}, scale = ${scale}, fit = ${drawnWidth}`);
  showPage(state.curPage);
  whenPicturesCome(track, measureAgain);
  restartPageTimer();
}

function atLeast(min: number, value: number): number {
  return Math.max(min, Math.round(value));
}

/** In a hidden frame, another tab of the editor for instance, nothing has a size until it is shown. */
function measureAgain(): void {
  clearTimeout(hiddenTimer);
  if (isHidden()) {
    hiddenTimer = setTimeout(measureAgain, 500);
    return;
  }
  measureMaxHeight();
  syncPagesHeight();
  postRemeasure();
}

function isHidden(): boolean {
  return state.curContentWidth > 0 && element('fit')?.offsetWidth === 0;
}
