import type { TargetedMouseEvent } from 'preact';
import { endSaves } from '../saving/save-gate.ts';

/** For a link behind which somebody else is signed in. */
export async function saveThenGo(event: TargetedMouseEvent<HTMLElement>): Promise<void> {
  const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>('a[href]');
  if (!link || event.ctrlKey || event.metaKey || event.shiftKey) return;
  event.preventDefault();
  await saveThenOpen(link.href, link);
}

/** Saves what was made up to now, and opens a page for somebody else, or for nobody. */
export async function saveThenOpen(address: string, pressed: HTMLElement): Promise<void> {
  // The browser may bring the page back as it was.
  addEventListener('pageshow', showRing(pressed), { once: true });
  await endSaves();
  location.assign(address);
}

/** Something is about to happen behind it. Gives the way to take the ring out again. */
export function showRing(link: HTMLElement): () => void {
  const ring = document.createElement('span');
  ring.className = 'ring';
  link.prepend(ring);
  return () => ring.remove();
}
