import { loadSets, setsState } from '../../sets/my-sets/index.ts';

/** The tab for games that are shown on a phone. */
export { MobileTab } from './mobile-tab.tsx';
export { registerMoreGames } from './more-games.ts';
export { pictureOfSet, type SetMenuProps } from './set-list.tsx';

/** Another set may be in use by now. */
export function showMobile(): void {
  if (setsState.peek().is !== 'reading') void loadSets();
}
