import { loadSets, setsState } from '../sets/index.ts';

/** The tab for games that are shown on a phone. */
export { MobileTab } from './mobile-tab.tsx';
export { registerMoreGames } from './more-games.ts';

/** Another set may be in use by now. */
export function showMobile(): void {
  if (setsState.peek().is !== 'reading') void loadSets();
}
