import { reportNatural } from '../shared/natural-size.ts';
import { element } from '../shared/page-faces.ts';
import { esc } from '../shared/text.ts';
import { cellAround, pictureOf } from './cell.ts';
import { buildFlagPages } from './flags.ts';
import { finishSnap, postPageInfo } from './pages.ts';
import { whenPicturesCome } from './pictures.ts';
import type { ListRow } from './roulette-items.ts';
import { DEFAULTS, limited, type Settings, settingsInForce } from './settings.ts';
import { state } from './state.ts';

/** The columns are laid out in a box of this size, and scaled to the page. */
const SPLIT_W = 360;
const SPLIT_H = 640;
/** As in the style sheet. */
const COLUMN_WIDTH = 112;

/**
 * The rules in two columns at the edges of a portrait picture, the streamer or the game between them. Flags take turns
 * with the sides.
 */
export function renderSplit(actions: readonly ListRow[], s: Settings): void {
  const track = element('track');
  if (!track) return;
  finishSnap();
  state.splitMode = true;
  state.hasClone = false;
  state.flagTabMeta = null;
  state.curTransition = 'none';
  state.curTotal = 1;
  state.curPage = 0;
  for (const id of ['flagtabs', 'flagprogress'] as const) element(id)?.replaceChildren();
  document.body.dataset.transition = 'none';
  Object.assign(track.style, { transition: '', transform: 'none' });

  track.innerHTML = splitPageHtml(actions, s);
  layoutSplit();
  whenPicturesCome(track, layoutSplit);
  postPageInfo();
}

function splitPageHtml(actions: readonly ListRow[], s: Settings): string {
  const showName = s.showFunctionName !== false;
  const showActImg = s.actionImageEnabled !== false;
  const sides = sidesOf(actions).filter((groups) => groups.length > 0);
  const columns = sides.map((groups) => {
    const parts = groups.map(({ heading, color, rows }) => {
      const title = heading && `<div class="lr-hd" style="color:${splitColor(color)}">${esc(heading)}</div>`;
      return title + rows.map((row) => splitCellHtml(row, showName, showActImg)).join('');
    });
    return `<div class="lr-side">${parts.join('')}</div>`;
  });
  const values = [
    `--lr-n:${splitNum(s, 'splitTop', 0, 100)}`,
    `--lr-w:${splitNum(s, 'splitWidth', 60, 140) / 100}`,
    `--lr-o:${splitNum(s, 'splitOpacity', 0, 90) / 100}`,
    `--lr-t:${splitNum(s, 'splitFontSize', 50, 200) / 100}`,
  ];
  return `<div class="page active lr-page"><div class="lr" style="${values.join(';')}">${columns.join('')}</div></div>`;
}

interface SideGroup {
  heading: string;
  color: string | null;
  rows: ListRow[];
}

/** Left and right. */
function sidesOf(actions: readonly ListRow[]): [left: SideGroup[], right: SideGroup[]] {
  const { pages, meta } = buildFlagPages(actions, 1e9);
  const groups = pages.map((rows, index) => ({
    heading: meta[index]?.flagId == null ? '' : meta[index].flagName,
    color: meta[index]?.flagColor ?? null,
    rows,
  }));
  const flagged = groups.filter(({ heading }) => heading);
  const loose = groups.filter(({ heading }) => !heading);
  if (flagged.length === 0) {
    const half = Math.ceil(actions.length / 2);
    const part = (rows: ListRow[]) => (rows.length > 0 ? [{ heading: '', color: null, rows }] : []);
    return [part(actions.slice(0, half)), part(actions.slice(half))];
  }
  const left = flagged.filter((_, index) => index % 2 === 0);
  const right = flagged.filter((_, index) => index % 2 === 1);
  (cellsIn(left) <= cellsIn(right) ? left : right).push(...loose);
  return [left, right];
}

function cellsIn(groups: readonly SideGroup[]): number {
  return groups.reduce((sum, { rows }) => sum + rows.length, 0);
}

function splitCellHtml(a: ListRow, showName: boolean, showActImg: boolean): string {
  const own = showActImg && a.actionImage ? `<img class="lr-act" src="${esc(a.actionImage)}" alt="">` : '';
  return cellAround(a, `<div class="lr-ic">${pictureOf(a)}${own}</div>`, { kind: ' lr-cell', showName });
}

type SplitSetting = 'splitTop' | 'splitScale' | 'splitWidth' | 'splitOpacity' | 'splitFontSize';

function splitNum(s: Settings, key: SplitSetting, low: number, high: number): number {
  return limited(s[key], low, high, DEFAULTS[key]);
}

/** Of a heading. Some flags have colours with an opacity. */
function splitColor(color: unknown): string {
  return typeof color === 'string' && /^#[0-9a-f]{3,8}$/i.test(color) ? color : '#ffffff';
}

/** Fits the columns into the page. Gives the height that they have for themselves, 0 when they are not on show. */
export function layoutSplit(): number {
  const fit = element('fit');
  const pages = element('pages');
  const track = element('track');
  const page = track?.querySelector<HTMLElement>('.lr-page');
  const columns = page?.querySelector<HTMLElement>('.lr');
  if (!state.splitMode || !fit || !pages || !track || !page || !columns) return 0;

  const frameWidth = innerWidth || 1080;
  const frameHeight = innerHeight || 1920;
  const k = Math.min(frameWidth / SPLIT_W, frameHeight / SPLIT_H);
  const width = frameWidth / k;
  const height = frameHeight / k;
  for (const box of [fit, pages]) Object.assign(box.style, { width: `${width}px`, height: `${height}px` });
  track.style.width = `${width}px`;
  page.style.height = `${height}px`;
  const background = element('bg');
  if (background) background.style.height = `${height}px`;
  fit.style.transform = `scale(${k})`;
  state.curContentWidth = width;

  const settings = settingsInForce();
  const sides = [...columns.children] as HTMLElement[];
  let scale = splitNum(settings, 'splitScale', 60, 180) / 100;
  const shrink = (by: number) => {
    scale *= Math.min(1, by);
    columns.style.setProperty('--lr-s', String(scale));
  };
  shrink(1);
  // Letters have whole sizes, so once may not be enough.
  for (let pass = 0; pass < 2; pass++) shrink((height - 12) / Math.max(...sides.map((side) => side.offsetHeight)));
  // The columns never meet. Their width is no measure, for they give way.
  const columnWidth = COLUMN_WIDTH * scale * (splitNum(settings, 'splitWidth', 60, 140) / 100);
  shrink((width - 12 * scale - 8) / (sides.length * columnWidth));

  fit.dataset.maxHeight = String(Math.round(height));
  // Always the same: a frame that took the measured size would change what is measured.
  reportNatural(SPLIT_W * 3, SPLIT_H * 3);
  return height;
}
