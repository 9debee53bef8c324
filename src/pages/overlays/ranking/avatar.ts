import type { RankingEntry } from '../shared/page-faces.ts';
import { makeBadge } from './drawings.ts';

const RETRY_MS = 60_000;

/** Addresses that have just failed. A busy ranking would ask for them several times a second. */
const broken = new Set<string>();

/** The viewer's picture, or a silhouette until it is there. One that was on screen a moment ago is there at once. */
export function makeAvatar(entry: RankingEntry | undefined): Element {
  const address = entry?.avatarUrl;
  const badge = makeBadge();
  if (!address || broken.has(address)) return badge;

  const picture = new Image();
  picture.className = 'avatar';
  picture.alt = '';
  picture.decoding = 'sync';
  picture.src = address;
  if (picture.complete && picture.naturalWidth > 0) return picture;
  picture.onload = () => badge.replaceWith(picture);
  picture.onerror = () => {
    broken.add(address);
    setTimeout(() => broken.delete(address), RETRY_MS);
  };
  return badge;
}
