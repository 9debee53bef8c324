import { clamp } from '../../../rules/values.ts';
import { element } from '../shared/page-faces.ts';
import { renderFlagProgress, updateFlagTabHL } from './flags.ts';
import { DEFAULTS, settingsInForce } from './settings.ts';
import { state } from './state.ts';
import { animateTurn, endTurn } from './turn.ts';

/** Just longer than the slide in the style sheet. */
const SLIDE_MS = 520;

let pageTimer: ReturnType<typeof setInterval> | undefined;
let snapTimer: ReturnType<typeof setTimeout> | undefined;
/** A roulette turns the pages. */
let autoPaused = false;

export function showPage(index: number): void {
  const track = element('track');
  const total = state.curTotal;
  if (!track || total < 1) return;
  finishSnap();
  const before = state.curPage;
  state.curPage = ((index % total) + total) % total;
  const pages = realPages(track);
  const leaving = pages[before];
  const coming = pages[state.curPage];
  const tallest = Math.max(leaving?.scrollHeight ?? 0, coming?.scrollHeight ?? 0);

  syncPagesHeight();
  for (const page of pages) page.classList.toggle('active', page === coming);
  const wraps = state.hasClone && !autoPaused && total > 1 && before === total - 1 && state.curPage === 0;
  track.style.transform = placeOf(wraps ? total : state.curPage);
  if (wraps) snapToFirstAfterSlide(track);
  if (!autoPaused && leaving && coming && leaving !== coming) animateTurn(leaving, coming, tallest);

  postPageInfo();
  updateFlagTabHL();
  renderFlagProgress();
}

function realPages(track: HTMLElement): HTMLElement[] {
  return [...track.querySelectorAll<HTMLElement>(':scope > .page:not([data-clone])')];
}

/** The box is as high as the page on show. */
export function syncPagesHeight(): void {
  const pages = element('pages');
  const track = element('track');
  const shown = track && realPages(track)[state.curPage];
  if (pages) pages.style.height = shown ? `${shown.scrollHeight}px` : '';
}

/** Once the copy of the first page has come in, the first page itself takes its place, and nobody sees it. */
function snapToFirstAfterSlide(track: HTMLElement): void {
  snapTimer = setTimeout(() => {
    snapTimer = undefined;
    jumpTo(track, 0);
  }, SLIDE_MS);
}

/** For whatever moves the pages while the copy still comes in. */
export function finishSnap(): void {
  if (snapTimer === undefined) return;
  clearTimeout(snapTimer);
  snapTimer = undefined;
  const track = element('track');
  if (track) jumpTo(track, 0);
}

/**
 * Where the strip stands to show a page. As a place in space it is a layer of its own, which is painted once and not at
 * the beginning and end of each slide. Written as the browser gives it back.
 */
function placeOf(page: number): string {
  return state.curTransition === 'slide' ? `translate3d(${-100 * page}%, 0px, 0px)` : '';
}

/** For a list that is drawn anew: the strip stands at the page and never slides there. A slide that runs goes on. */
export function stayOn(track: HTMLElement, page: number): void {
  if (track.style.transform !== placeOf(page)) jumpTo(track, page);
}

function jumpTo(track: HTMLElement, page: number): void {
  track.style.transition = 'none';
  track.style.transform = placeOf(page);
  // The browser must have seen it before the slide is allowed again.
  track.getBoundingClientRect();
  track.style.transition = '';
}

export function clearPageTimer(): void {
  clearInterval(pageTimer);
}

/** The page on show stays for its whole time. */
export function restartPageTimer(): void {
  clearPageTimer();
  if (autoPaused || state.curTotal < 2) return;
  const seconds = Math.round(settingsInForce().pageDurationSec) || DEFAULTS.pageDurationSec;
  pageTimer = setInterval(() => showPage(state.curPage + 1), clamp(seconds, 2, 60) * 1000);
}

export function pauseAuto(): void {
  autoPaused = true;
  clearPageTimer();
  finishSnap();
  endTurn();
}

export function endPause(): void {
  if (!autoPaused) return;
  autoPaused = false;
  restartPageTimer();
}

export function postPageInfo(): void {
  tell(() => state.host.onPageInfo?.(state.curPage + 1, state.curTotal));
}

export function postRemeasure(): void {
  tell(() => state.host.onRemeasure?.());
}

/** A host's mistake must not stop the list. */
function tell(call: () => void): void {
  try {
    call();
  } catch (error) {
    console.error(error);
  }
}
