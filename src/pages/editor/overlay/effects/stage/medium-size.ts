import type { StoredItem } from '../records/effect.ts';
import { mediumOf } from '../records/words.ts';

export interface Size {
  width: number;
  height: number;
}

/** A file that doesn't come counts as one that can't be read. */
const LIMIT_MS = 15_000;

/** Once known, it stays: another file has another address. */
const known = new Map<string, Size>();

/** The size of the item's first picture or video. Null when nobody can say. */
export async function sizeOf(item: StoredItem): Promise<Size | null> {
  const address = mediumOf(item);
  if (!address) return null;
  const size = known.get(address) ?? (await (item.kind === 'image' ? ofPicture(address) : ofVideo(address)));
  if (size) known.set(address, size);
  return size;
}

/** Without a wait: what `sizeOf` has found. */
export function knownSizeOf(item: StoredItem): Size | undefined {
  return known.get(mediumOf(item) ?? '');
}

function ofPicture(address: string): Promise<Size | null> {
  return new Promise((resolve) => {
    const picture = new Image();
    picture.onload = () => resolve(sizeIn(picture.naturalWidth, picture.naturalHeight));
    picture.onerror = () => resolve(null);
    setTimeout(resolve, LIMIT_MS, null);
    picture.src = address;
  });
}

/** Only its beginning is loaded. */
function ofVideo(address: string): Promise<Size | null> {
  return new Promise((resolve) => {
    const video = document.createElement('video');
    const end = (size: Size | null) => {
      resolve(size);
      clearTimeout(timer);
      video.onerror = null;
      video.removeAttribute('src');
      video.load();
    };
    const timer = setTimeout(end, LIMIT_MS, null);
    Object.assign(video, { muted: true, preload: 'metadata' });
    video.onloadedmetadata = () => end(sizeIn(video.videoWidth, video.videoHeight));
    video.onerror = () => end(null);
    video.src = address;
  });
}

function sizeIn(width: number, height: number): Size | null {
  return width > 0 && height > 0 ? { width, height } : null;
}
