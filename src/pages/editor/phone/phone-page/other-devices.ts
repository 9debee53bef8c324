import { followOtherWindows } from '../../frame/other-windows.ts';
import { place } from '../../frame/place.ts';
import { readStatus } from '../../live/connection/index.ts';
import { followSets } from '../../sets/my-sets/index.ts';
import { showMobile } from '../../tabs/mobile/index.ts';
import { topModal } from '../../ui/index.ts';

/** Sets are changed at the computer too, and a live begins there. */
export function followComputer(): void {
  followSets();
  // Nothing moves below an open sheet.
  followOtherWindows(() => topModal.peek() === null);
  document.addEventListener('visibilitychange', () => document.hidden || readSetsAnew());
}

/** With the live that one of them may belong to. */
export function readSetsAnew(): void {
  showMobile();
  if (!place.isGuest) void readStatus();
}
