import { isRecord } from '../../../../../rules/values.ts';
import { isDrawn } from '../../../ui/index.ts';
import type { Frame } from '../records/effect.ts';

/**
 * The streamer's real my-screen page behind the frames. It lies on the member site, which plays effects on it. Out of sight
 * it is unloaded: it plays the stream's sounds, too.
 */
interface Backdrop {
  /** A frame has moved, and with it what plays in it. */
  move(frame: { id: number; i: number; r: Frame; back: boolean }): void;
  close(): void;
}

const LOOK_MS = 250;

interface Options {
  arePartsHidden(): boolean;
  /** How many effects play on it now. */
  onPlaying(count: number): void;
}

export function watchBackdrop(page: HTMLIFrameElement, { arePartsHidden, onPlaying }: Options): Backdrop {
  const address = page.src;
  const { origin } = new URL(address, location.href);
  let isSeen = true;
  let isLoaded = false;
  page.addEventListener('load', () => {
    isLoaded = isSeen;
  });
  const tell = (message: object) => {
    if (isLoaded) page.contentWindow?.postMessage({ type: 'qvr-fx-ed', ...message }, origin);
  };
  const look = () => {
    const isNowSeen = isDrawn(page) && !document.hidden;
    if (isNowSeen !== isSeen) {
      isSeen = isNowSeen;
      isLoaded = false;
      // Another `src` would be a step in the window's history.
      page.contentWindow?.location.replace(isSeen ? address : 'about:blank');
      if (!isSeen) onPlaying(0);
    }
    // Again and again: the page may have loaded anew, and nobody says when it begins to listen.
    tell({ op: 'parts', hide: arePartsHidden() });
  };
  const timer = setInterval(look, LOOK_MS);
  const hear = ({ source, data }: MessageEvent) => {
    if (source !== page.contentWindow || !isRecord(data) || data.type !== 'qvr-fx-bd' || data.op !== 'active') return;
    onPlaying(Number(data.n) || 0);
  };
  addEventListener('message', hear);
  // Timers are slow in a window that is out of sight.
  document.addEventListener('visibilitychange', look);
  return {
    move: (frame) => tell({ op: 'move', ...frame }),
    close() {
      clearInterval(timer);
      removeEventListener('message', hear);
      document.removeEventListener('visibilitychange', look);
    },
  };
}
