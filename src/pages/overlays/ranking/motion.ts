import { element } from '../shared/page-faces.ts';
import { numberText, type Place } from './rows.ts';

const SMOOTH = 'cubic-bezier(0.2, 0.8, 0.2, 1)';
const GLIDE_MS = 450;
const RAISED_MS = 500;
const GROW_MS = 700;
const COUNT_MS = 700;
/** As long as "bump" glows in the style sheet. */
const GLOW_MS = 1400;

/** What could be seen of somebody right before a new drawing, in the middle of a motion too: it goes on from there. */
interface Seen {
  left: number;
  top: number;
  value: number;
  shown: number;
  gauge: string | undefined;
  roseAt: number;
}

/** By viewer. */
type Snapshot = ReadonlyMap<string, Seen>;

export function snapshotItems(places: readonly Place[]): Snapshot {
  const seen = new Map<string, Seen>();
  for (const { viewer, element, value, shown, gauge, roseAt } of places) {
    if (viewer === null) continue;
    const { left, top } = element.getBoundingClientRect();
    seen.set(viewer, { left, top, value, shown, gauge: gauge && shareOf(gauge), roseAt });
  }
  return seen;
}

function shareOf(gauge: HTMLElement): string {
  const whole = gauge.parentElement?.getBoundingClientRect().width || 1;
  return `${((gauge.getBoundingClientRect().width / whole) * 100).toFixed(1)}%`;
}

/** The frame that counts on. A page in the background gets none, so the next drawing has to take it back. */
let frame = 0;

/** Lets everybody glide from where they were, and what has risen count up. The places are in the page already. */
export function animateFrom(before: Snapshot, places: readonly Place[]): void {
  cancelAnimationFrame(frame);
  const list = element('list');
  if (!list?.offsetWidth || document.hidden || before.size === 0) return;

  const scale = list.getBoundingClientRect().width / list.offsetWidth;
  const moves = places.map((place) => {
    const seen = before.get(place.viewer ?? '');
    const { left, top } = place.element.getBoundingClientRect();
    return { place, seen, x: ((seen?.left ?? left) - left) / scale, y: ((seen?.top ?? top) - top) / scale };
  });

  const counting: Count[] = [];
  for (const { place, seen, x, y } of moves) {
    if (place.viewer === null) continue;
    if (!seen) enter(place.element);
    else if (Math.abs(x) > 0.5 || Math.abs(y) > 0.5) glide(place.element, x, y);

    const { gauge } = place;
    if (gauge && seen?.gauge && seen.gauge !== gauge.style.width) {
      gauge.animate({ width: [seen.gauge, gauge.style.width] }, { duration: GROW_MS, easing: SMOOTH });
    }
    if (seen) glow(place, seen);
    const from = seen ? seen.shown : 0;
    if (from < place.value) counting.push({ place, from });
  }
  if (counting.length > 0) countUp(counting);
}

function enter(element: HTMLElement): void {
  element.animate({ transform: ['translateY(10px)', 'none'] }, { duration: GLIDE_MS, easing: SMOOTH });
  element.animate({ opacity: [0, 1] }, { duration: GLIDE_MS, easing: 'ease' });
}

function glide(element: HTMLElement, x: number, y: number): void {
  element.animate({ transform: [`translate(${x}px, ${y}px)`, 'none'] }, { duration: GLIDE_MS, easing: SMOOTH });
  // Who rises passes over those who fall.
  if (y > 0) element.animate({ zIndex: [2, 2] }, RAISED_MS);
}

/** Once for each time that the number rises. */
function glow(place: Place, seen: Seen): void {
  const now = performance.now();
  place.roseAt = place.value > seen.value ? now : seen.roseAt;
  if (now - place.roseAt >= GLOW_MS) return;
  place.element.classList.add('bump');
  place.element.style.animationDelay = `${place.roseAt - now}ms`;
}

interface Count {
  place: Place;
  from: number;
}

function countUp(counting: readonly Count[]): void {
  let startedAt: number | undefined;
  const show = (share: number) => {
    for (const { place, from } of counting) {
      place.shown = Math.round(from + (place.value - from) * share);
      place.number.data = numberText(place.shown);
    }
  };
  const step = (now: number) => {
    startedAt ??= now;
    const progress = Math.min(1, (now - startedAt) / COUNT_MS);
    show(1 - (1 - progress) ** 3);
    if (progress < 1) frame = requestAnimationFrame(step);
  };
  show(0);
  frame = requestAnimationFrame(step);
}
