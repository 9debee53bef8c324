import { computed } from '@preact/signals';
import { onStreamerChange } from '../../frame/server-events.ts';
import { registerTab } from '../../frame/tabs.ts';
import { followAssets } from './asset-news.ts';
import { GameTab } from './game-tab.tsx';
import { currentSetId, isSetShown, leaveDeletedSet, leaveSet } from './open-set.ts';
import { followNews, loadSets, setsState } from './set-list.ts';

/** The streamer's sets: which there are, and which one is open. */
export { isUnclear, makeSet, type NewSet } from './new-set.ts';
export {
  currentLocalSetId,
  currentSetId,
  currentSetName,
  isReopening,
  isSetShown,
  leaveDeletedSet,
  openSet,
  registerShowSet,
  reopenSet,
  showMadeSet,
  showSet,
  turnToSet,
} from './open-set.ts';
export { areNeedsTold, registerPanel } from './panels.tsx';
export { gameSets, realSets, registerRealSets } from './real-sets.ts';
export { SetCards } from './set-cards.tsx';
export { registerGamePictures, setThumbUrl } from './set-facts.ts';
export { SetInfo } from './set-info.tsx';
export { loadSets, readSets, sets, setsState } from './set-list.ts';
export { setInUse, setMarks } from './set-marks.ts';
export { doCopySet, doDeleteSet, doToggleFavorite } from './set-operations.ts';
export { gpRecent } from './set-times.ts';
export { ShareCodeWindows } from './share-code-windows.tsx';
export { doExportSet, makeSetOfCode } from './share-codes.ts';

export function startSets(): void {
  registerTab({
    name: 'game',
    label: 'ゲーム',
    view: GameTab,
    place: computed(() => (isSetShown.value ? String(currentSetId.value) : '')),
    onShow: () => {
      if (setsState.value.is === 'unread') void loadSets();
    },
    onLeave: leaveSet,
  });
  followSets();
  leaveDeletedSet();
  followAssets();
}

/** Other pages and devices change them, too. */
export function followSets(): void {
  onStreamerChange(followNews);
}
