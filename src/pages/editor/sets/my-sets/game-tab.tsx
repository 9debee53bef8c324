import { Reading } from '../../ui/index.ts';
import { useKeptFocus } from './kept-focus.ts';
import { currentSetId, isReopening, isSetShown } from './open-set.ts';
import { SetView } from './set-view.tsx';
import { SetsView } from './sets-view.tsx';

/** The list of sets, or the one that is open. */
export function GameTab() {
  useKeptFocus(isReopening.value ? undefined : isSetShown.value ? currentSetId.value : null);
  if (isSetShown.value) return <SetView key={currentSetId.value} />;
  return isReopening.value ? <Reading /> : <SetsView />;
}
