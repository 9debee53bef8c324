/*
 * Draws the one window that the shared `gameWindow` signal holds, and nothing while it is null.
 */
import { InfoWindow } from './info-window.tsx';
import { gameWindow } from './make-set.ts';
import { OwnSetsWindow } from './own-sets-window.tsx';

/** Stands once in the page. */
export function GameWindows() {
  const { value: shown } = gameWindow;
  return shown && (shown.is === 'info' ? <InfoWindow {...shown} /> : <OwnSetsWindow {...shown} />);
}
