import { startGiftList } from './gift-list/index.ts';

/** The gift list for pages of other hosts. */
const { __OVERLAY_NO_AUTOPOLL, onPageInfo, onRemeasure } = window;
window.OverlayCore = startGiftList({ polls: __OVERLAY_NO_AUTOPOLL !== true, onPageInfo, onRemeasure });
