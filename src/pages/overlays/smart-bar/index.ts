import type { MetricsSnapshot } from '../../../rules/overlay/overlay-payload.ts';
import { isRecord } from '../../../rules/values.ts';
import { dataAddress } from '../shared/address.ts';
import { onFrameMessage } from '../shared/frame-messages.ts';
import type { SmartbarCore } from '../shared/page-faces.ts';
import { ask } from '../shared/poll.ts';
import { clearDisplay, render, showLiveSettings, showNumbers, tickUptime } from './draw.ts';
import { applyBarScale } from './look.ts';
import { addProgressStyle } from './progress-style.ts';

const POLL_MS = 5000;

/**
 * The smart bar of this document. It draws the numbers that it is handed into `bar` (`PageElements`), as wide as the
 * window.
 */
export function startSmartBar({ polls }: { polls: boolean }): SmartbarCore {
  window.addEventListener('resize', applyBarScale);
  // Another font has other widths.
  document.fonts.addEventListener('loadingdone', applyBarScale);
  addProgressStyle();
  onFrameMessage({
    'plumivo-overlay-settings'({ settings }) {
      if (isRecord(settings)) showLiveSettings(settings);
    },
    'plumivo-overlay-numbers'({ metrics }) {
      if (isRecord(metrics)) showNumbers(metrics as MetricsSnapshot);
    },
  });
  if (polls) {
    poll();
    setInterval(poll, POLL_MS);
  }
  tickUptime();
  return { render, clearDisplay };
}

async function poll(): Promise<void> {
  const answer = await ask(dataAddress());
  if (answer.kind === 'data') render(answer.data);
}
