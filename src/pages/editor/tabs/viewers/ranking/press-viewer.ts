import type { ViewerRow } from '../../../../../rules/editor/viewer-records.ts';
import { addNotice } from '../../../ui/index.ts';
import { openDetail } from '../viewer/opened-viewer.ts';
import { isMarking, togglePick } from './marking.ts';
import { ranking } from './ranking.ts';

export function sayIsSample(): void {
  addNotice('これは見本です。配信すると、あなたの配信に来た人が並びます');
}

/** A press anywhere on a viewer's row. */
export function pressViewer(row: ViewerRow): void {
  if (ranking.shown.value?.isSample) sayIsSample();
  else if (isMarking.value) togglePick(row.viewerId);
  else openDetail(row);
}
