import { startSmartBar } from './smart-bar/index.ts';

/** The smart bar for pages of other hosts. */
window.SmartbarCore = startSmartBar({ polls: !window.__SMARTBAR_NO_AUTOPOLL });
