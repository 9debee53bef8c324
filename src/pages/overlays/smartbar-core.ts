import { isRecord } from '../../rules/values.ts';
import { dataAddress } from './shared/address.ts';
import { onFrameMessage } from './shared/frame-messages.ts';
import { ask } from './shared/poll.ts';
import { clearDisplay, render, showLiveSettings, tickUptime } from './smart-bar/draw.ts';
import { applyBarScale } from './smart-bar/look.ts';
import { addProgressStyle } from './smart-bar/progress-style.ts';

const POLL_MS = 5000;

window.addEventListener('resize', applyBarScale);
// Another font has other widths.
document.fonts.addEventListener('loadingdone', applyBarScale);
addProgressStyle();
onFrameMessage({
  'plumivo-overlay-settings'({ settings }) {
    if (isRecord(settings)) showLiveSettings(settings);
  },
});
window.SmartbarCore = { render, clearDisplay };

if (!window.__SMARTBAR_NO_AUTOPOLL) {
  poll();
  setInterval(poll, POLL_MS);
}
tickUptime();

async function poll(): Promise<void> {
  const answer = await ask(dataAddress());
  if (answer.kind === 'data') render(answer.data);
}
