import { isPolling, isPreview } from './shared/address.ts';
import { connect } from './shared/live-line.ts';
import { startSmartBar } from './smart-bar/index.ts';

/** Our own page of the smart bar: in the streaming software, and in the editor as a preview. */

const bar = startSmartBar({ polls: isPolling });
window.SmartbarCore = bar;
if (window.__OVERLAY_BOOT) bar.render(window.__OVERLAY_BOOT);
// The editor draws its preview itself.
if (!isPolling && !isPreview) connect('1')?.on('overlay:update', bar.render);
