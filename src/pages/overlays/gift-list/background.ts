import { element } from '../shared/page-faces.ts';
import { RETRY_MS } from './pictures.ts';
import { limited, type Settings } from './settings.ts';

/** The picture or video on show. */
let shown = '';

export function applyBackground({ bgEnabled, bgUrl, bgType, bgFit, bgOpacity }: Settings): void {
  const layer = element('bg');
  if (!layer) return;
  const address = bgEnabled ? (bgUrl ?? '') : '';
  layer.classList.toggle('on', address !== '');
  if (!address) {
    takeAway(layer);
    return;
  }

  layer.style.setProperty('--bg-fit', bgFit === 'contain' ? 'contain' : 'cover');
  layer.style.opacity = String(limited(bgOpacity || 100, 10, 100, 100) / 100);
  const type = bgType === 'video' ? 'video' : 'image';
  const medium = `${type}|${address}`;
  // A video that runs must not begin again.
  if (medium === shown) return;
  shown = medium;
  layer.replaceChildren(type === 'video' ? videoOf(address) : pictureOf(address));
}

function videoOf(address: string): HTMLVideoElement {
  const video = document.createElement('video');
  // Each round of a long video is loaded anew, and the program may be away by then.
  video.onerror = () => tryAgain(video, address);
  Object.assign(video, { autoplay: true, loop: true, muted: true, playsInline: true, src: address });
  return video;
}

function pictureOf(address: string): HTMLImageElement {
  const picture = new Image();
  picture.alt = '';
  picture.onerror = () => {
    if (!window.__OVERLAY_BG_ONERROR) tryAgain(picture, address);
    else if (picture.isConnected) bgImgError();
  };
  picture.src = address;
  return picture;
}

function tryAgain(medium: HTMLImageElement | HTMLVideoElement, address: string): void {
  setTimeout(() => {
    // Another one is on show.
    if (medium.isConnected) medium.src = address;
  }, RETRY_MS);
}

export function bgImgError(): void {
  const layer = element('bg');
  layer?.classList.remove('on');
  if (layer) takeAway(layer);
}

function takeAway(layer: HTMLElement): void {
  if (shown) layer.replaceChildren();
  shown = '';
}
