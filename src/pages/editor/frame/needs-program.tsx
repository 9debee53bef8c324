import type { ComponentType, TargetedMouseEvent } from 'preact';
import { pcToast } from '../ui/index.ts';
import { place } from './place.ts';

/** For what only the program can do. At the member site it is there to be looked at, and a press says why nothing happens. */
export function needsProgram(View: ComponentType): ComponentType {
  if (place.inProgram) return View;
  return () => (
    <div class="asleep" onClickCapture={explain}>
      <View />
    </div>
  );
}

function explain(event: TargetedMouseEvent<HTMLElement>) {
  if ((event.target as Element).closest('summary')) return;
  event.preventDefault();
  event.stopPropagation();
  pcToast();
}
