import type { GiftListHost, OverlayCore } from '../shared/page-faces.ts';
import { bgImgError } from './background.ts';
import { clearDisplay, render, resumeAuto } from './draw.ts';
import { feedAction, giftFeed } from './feed.ts';
import { applyFitScale } from './fit.ts';
import { listenToEditor, poll } from './intake.ts';
import { applySettings } from './look.ts';
import { pauseAuto, showPage } from './pages.ts';
import { leaveOutBrokenPictures } from './pictures.ts';
import { state } from './state.ts';

const POLL_MS = 5000;

/**
 * The gift list of this document. It draws the data that it is handed into `fit` (`PageElements`), as wide as the window;
 * its looks stand on the body, and bands and stars lie over the whole page. So there is one in a document, and a page
 * that shows several gives each a frame.
 */
export function startGiftList(host: GiftListHost & { polls: boolean }): OverlayCore {
  state.host = host;
  leaveOutBrokenPictures();
  window.addEventListener('resize', applyFitScale);
  listenToEditor();
  if (host.polls) {
    poll();
    setInterval(poll, POLL_MS);
  }
  return {
    render,
    clearDisplay,
    applySettings,
    showPage,
    baseData: () => state.baseData,
    pauseAuto,
    resumeAuto,
    feedAction,
    gift: giftFeed,
    _bgImgError: bgImgError,
  };
}
