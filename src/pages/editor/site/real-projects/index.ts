import { computed } from '@preact/signals';
import { registerTab } from '../../frame/tabs.ts';
import { loadSets, registerPanel, registerRealSets, setsState } from '../../sets/my-sets/index.ts';
import { followKeys } from './machines.ts';
import { ProjectPanels } from './project-panels.tsx';
import { isRealSet, openProject, realProjects } from './projects.ts';
import { RealTab } from './real-tab.tsx';

/** Projects of the real world: gifts switch machines in the streamer's room. Only some accounts have them. */
export function startRealProjects(): void {
  if (realProjects.length === 0) return;
  registerRealSets(isRealSet);
  registerTab({
    name: 'real',
    label: 'リアル',
    view: RealTab,
    onShow: () => {
      if (setsState.peek().is !== 'reading') void loadSets();
    },
  });
  const tellsNeeds = computed(() => openProject.value !== null);
  registerPanel({ place: 'side', name: 'リアル企画', tellsNeeds, view: ProjectPanels });
  followKeys();
}
