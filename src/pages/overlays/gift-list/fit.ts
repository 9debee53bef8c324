import { reportNatural } from '../shared/natural-size.ts';
import { element } from '../shared/page-faces.ts';
import { layoutSplit } from './split.ts';
import { state } from './state.ts';

/** Between the list and what stands above it, as in the style sheet. */
const SPACE = 8;

/** Rows always fill the width of the browser source. */
export function applyFitScale(): void {
  const fit = element('fit');
  if (state.splitMode) layoutSplit();
  else if (fit && state.curContentWidth) fit.style.transform = `scale(${innerWidth / state.curContentWidth})`;
}

/** The height of the tallest page before it is scaled, for those that frame this page. */
export function measureMaxHeight(): number {
  if (state.splitMode) return layoutSplit();
  const fit = element('fit');
  const track = element('track');
  if (!fit || !track) return 0;
  let height = Math.max(0, ...Array.from(track.children, (page) => page.scrollHeight));
  const { arrange, flagprogress } = document.body.dataset;
  if (arrange === 'flag-rotation') {
    height += heightAbove('flagtabs');
    if (flagprogress === '1') height += heightAbove('flagprogress');
  }
  fit.dataset.maxHeight = String(height);
  // The background stands still while higher and lower pages come and go.
  const background = element('bg');
  if (background) background.style.height = `${height}px`;
  reportNatural(state.curContentWidth, height);
  return height;
}

function heightAbove(id: 'flagtabs' | 'flagprogress'): number {
  const height = element(id)?.offsetHeight;
  return height ? height + SPACE : 0;
}
