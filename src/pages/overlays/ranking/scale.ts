import { isPreview, query } from '../shared/address.ts';
import { reportNatural } from '../shared/natural-size.ts';
import { element } from '../shared/page-faces.ts';

/** The editor's small previews only shrink the ranking. On stream and in the my-screen layout it fills its frame. */
const grows = !isPreview || query.get('fit') === '1';

export function fitScale(): void {
  const wrap = element('wrap');
  // A hidden ranking and an empty one keep their scale: they are shown again as they were.
  if (!wrap?.offsetHeight || !element('list')?.hasChildNodes()) return;
  // Not its scroll size, which rows on their way to their places change.
  const { offsetWidth: width, offsetHeight: height } = wrap;
  const scale = Math.min(innerWidth / width, innerHeight / height, grows ? Number.POSITIVE_INFINITY : 1);
  wrap.style.transform = `scale(${scale})`;
  reportNatural(width, height);
}

export function fitOnNextFrame(): void {
  requestAnimationFrame(fitScale);
}

/** Keeps the ranking fitted, whatever changes: the frame, the number of ranks, the title. */
export function keepFitted(): void {
  const wrap = element('wrap');
  window.addEventListener('resize', fitScale);
  if (wrap) new ResizeObserver(fitScale).observe(wrap);
}
