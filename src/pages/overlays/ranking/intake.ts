import { asList, asRecord, isRecord } from '../../../rules/values.ts';
import { isPreview, query } from '../shared/address.ts';
import { onFrameMessage } from '../shared/frame-messages.ts';
import type { RankingCore } from '../shared/page-faces.ts';
import { clearRows, renderRows } from './list.ts';
import { applySettings, look } from './look.ts';
import { metric } from './metric.ts';
import { previewEntries } from './samples.ts';
import { fitOnNextFrame } from './scale.ts';

/** The viewers that came last, by whatever way. */
let entries: readonly unknown[] = [];

export const render: RankingCore['render'] = (data) => {
  applySettings(data?.settings);
  entries = asList(data?.viewerStats);
  renderRows(entries);
};

export function clearDisplay(): void {
  clearRows();
  entries = [];
}

/** Draws these viewers, or those of before in a new look. A preview shows only the test viewers, among its samples. */
export function show(viewers = entries): void {
  entries = viewers;
  renderRows(isPreview ? previewEntries(entries) : entries);
  if (isPreview) fitOnNextFrame();
}

/** The editor sends its unsaved look, and on to its previews what the server has pushed. */
export function listenToEditor(): void {
  onFrameMessage({
    'plumivo-overlay-settings'({ settings }) {
      if (!isRecord(settings)) return;
      applySettings(settings);
      show();
    },
    'plumivo-overlay-rank'({ payload }) {
      const viewers = asRecord(asRecord(payload).rankingViewers)[metric];
      // Null: the totals were reset.
      if (viewers !== undefined) show(asList(viewers));
    },
  });
}

/** Where this ranking is read, new at each call so that no cache answers. */
export function rankingAddress(): string {
  const asked = new URLSearchParams({ limit: String(look.rankCount) });
  const setId = query.get('setId');
  if (setId) asked.set('setId', setId);
  if (metric !== 'gift') asked.set('metric', metric);
  asked.set('_t', String(Date.now()));
  return `/api/overlay/ranking?${asked}`;
}
