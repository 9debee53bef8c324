import { useEffect } from 'preact/hooks';
import { Reading } from '../../ui/index.ts';
import { currentSetId, isReopening, isSetShown } from './open-set.ts';
import { catchSecondPresses } from './second-press.ts';
import { SetView } from './set-view.tsx';
import { SetsView } from './sets-view.tsx';

/** The list of sets, or the one that is open. */
export function GameTab() {
  useEffect(catchSecondPresses, []);
  if (isSetShown.value) return <SetView key={currentSetId.value} />;
  return isReopening.value ? <Reading /> : <SetsView />;
}
