import { effect } from '@preact/signals';
import { topTab } from '../../frame/tabs.ts';
import { registerUndo } from '../../frame/undo-keys.ts';
import { currentSetId, isSetShown, registerPanel } from '../../sets/my-sets/index.ts';
import { barNeighbour, isNeighbourOpen } from './bar-neighbour.ts';
import { OverlayPanel } from './overlay-panel.tsx';
import { startPreviews } from './previews.ts';
import { followRankings } from './rankings.ts';
import { openedSettings } from './settings.ts';
import { followSlots, openSlots } from './slots.ts';

/** How the gift list, the smart bar and the rankings look. */
export { registerBesideBar } from './bar-neighbour.ts';
export { FormSection } from './form/form-section.tsx';
export type { FormColumn } from './form/rows.ts';
export { SettingFields } from './form/setting-fields.tsx';
export { ThemeField, withoutPastSeason } from './form/theme-field.tsx';
export { useGiftListFrame, useSmartBarFrame } from './own-frames.tsx';
export { numberNews, ruleChanges, winNumbers } from './previews.ts';
export { RankingPreview } from './ranking-preview.tsx';
export { changeRanking, loadRankings, rankings } from './rankings.ts';

export function startLooks(): void {
  registerPanel({ place: 'main', name: 'オーバーレイ', view: OverlayPanel });
  effect(() => {
    const setId = currentSetId.value;
    if (isSetShown.value && setId !== null) queueMicrotask(() => openSlots(setId));
  });
  followSlots();
  registerUndo(() => {
    if (topTab.value?.name !== 'game' || !isSetShown.value) return null;
    return isNeighbourOpen.value ? (barNeighbour.value?.lastChange() ?? null) : openedSettings.value;
  });
  startPreviews();
  followRankings();
}
