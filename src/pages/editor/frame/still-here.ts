import { shownView } from './tabs.ts';

/**
 * For what takes its time. It says afterwards whether the streamer is still in the same place with free hands: nobody who
 * has gone on to something else is taken away from there.
 */
export function noteView(): () => boolean {
  const before = shownView.peek();
  return () => shownView.peek() === before && !document.querySelector('dialog:modal, input:focus, textarea:focus');
}
