import { dataAddress } from '../shared/address.ts';
import { onFrameMessage } from '../shared/frame-messages.ts';
import { ask } from '../shared/poll.ts';
import { drawList, isSpinning, render } from './draw.ts';
import { applySettings } from './look.ts';
import { applyMultiplier } from './multiplier.ts';
import { state } from './state.ts';

/** Reads the data and draws it. Never throws. */
export async function poll(): Promise<void> {
  const answer = await ask(dataAddress());
  if (answer.kind === 'data') render(answer.data);
}

/** The editor shows unsaved looks, new rules and the multiplier in the pages that it frames. */
export function listenToEditor(): void {
  onFrameMessage({
    'plumivo-overlay-settings'({ settings }) {
      if (settings == null) return;
      state.liveSettings = settings;
      if (isSpinning()) state.pendingData ??= state.baseData;
      else if (state.lastData) drawList(state.lastData);
      else applySettings(settings);
    },
    'plumivo-overlay-refresh': poll,
    'qvr-preview-multiplier': ({ gm }) => applyMultiplier(gm ?? null),
  });
}
