import { bgImgError } from './gift-list/background.ts';
import { clearDisplay, render, resumeAuto } from './gift-list/draw.ts';
import { feedAction, giftFeed } from './gift-list/feed.ts';
import { applyFitScale } from './gift-list/fit.ts';
import { listenToEditor, poll } from './gift-list/intake.ts';
import { applySettings } from './gift-list/look.ts';
import { pauseAuto, showPage } from './gift-list/pages.ts';
import { removeBrokenPictures } from './gift-list/pictures.ts';
import { state } from './gift-list/state.ts';

const POLL_MS = 5000;

removeBrokenPictures();
window.addEventListener('resize', applyFitScale);
listenToEditor();

window.OverlayCore = {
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

if (window.__OVERLAY_NO_AUTOPOLL !== true) {
  poll();
  setInterval(poll, POLL_MS);
}
