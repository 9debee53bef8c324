import { tellParent } from './frame-messages.ts';

let lastWidth = 0;
let lastHeight = 0;

/**
 * Tells a framing page how large the overlay is by itself, so that the frame takes its shape. Each size goes out once:
 * a frame that is resized measures again, and the two would never rest. A hidden page has no size.
 */
export function reportNatural(width: number, height: number): void {
  const w = Math.round(width);
  const h = Math.round(height);
  if (!w || !h || (w === lastWidth && h === lastHeight)) return;
  lastWidth = w;
  lastHeight = h;
  tellParent({ type: 'plumivo-natural-size', w, h }, location.origin);
}
