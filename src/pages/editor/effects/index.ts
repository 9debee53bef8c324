import { effect } from '@preact/signals';
import { topTab } from '../frame/tabs.ts';
import { registerUndo } from '../frame/undo-keys.ts';
import { registerPane } from '../overlay-cards/index.ts';
import { registerSave } from '../saving/save-gate.ts';
import { EffectsPane, isPaneShown } from './list/effects-pane.tsx';
import { followList, isWindowOpen, opened } from './records/opened.ts';
import { fitAll } from './stage/fit.ts';

/** Videos, pictures and sounds that viewers set off over the stream. */
export function startEffects(): void {
  registerPane({ name: 'effects', label: '演出', icon: 'film', view: EffectsPane });
  registerUndo(
    () => (topTab.value?.name === 'overlay' && isPaneShown.value ? (opened.value?.record ?? null) : null),
    () => isWindowOpen.value,
  );
  const flush = async () => opened.peek()?.record.flush();
  registerSave(flush, () => opened.peek()?.record.leave());
  // A window that is out of sight may be closed without a word.
  document.addEventListener('visibilitychange', () => document.hidden && flush());
  followList();
  // Once it is on screen.
  effect(() => {
    if (opened.value) setTimeout(fitAll);
  });
}
