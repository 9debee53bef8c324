import { registerTab, topTab } from '../frame/tabs.ts';
import { registerUndo } from '../frame/undo-keys.ts';
import { loadRankings, rankings } from '../looks/index.ts';
import { OverlayTab } from './overlay-tab.tsx';

/** The overlays that look the same in every set. */
export function startOverlayCards(): void {
  registerTab({ name: 'overlay', label: 'オーバーレイ', view: OverlayTab, onShow: loadRankings });
  registerUndo(() => (topTab.value?.name === 'overlay' ? rankings : null));
}
