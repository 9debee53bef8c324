import { useEffect } from 'preact/hooks';
import { currentSetId, isSetShown } from './open-set.ts';
import { catchSecondPresses } from './second-press.ts';
import { SetView } from './set-view.tsx';
import { SetsView } from './sets-view.tsx';

/** The list of sets, or the one that is open. */
export function GameTab() {
  useEffect(catchSecondPresses, []);
  return isSetShown.value ? <SetView key={currentSetId.value} /> : <SetsView />;
}
