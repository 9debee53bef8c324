import { boot } from '../boot.ts';
import { flushSaves } from '../saving/save-gate.ts';
import { isDrawn, isPressRunning, topModal } from '../ui/index.ts';
import { onServerEvent } from './server-events.ts';

const LOOK_MS = 500;

let typedIn: EventTarget | null = null;

/** A newcomer's page can be quicker than the member site, and has only what everybody has. It comes again with the rest. */
export function replaceEarlyPage(): void {
  if (!boot.STUDIO_EARLY) return;
  addEventListener('input', ({ target }) => (typedIn = target), true);
  onServerEvent('accountKnown', comeAgain);
}

/** Never under the streamer's hand: what is half typed would be gone, and so would the set that is just being made. */
async function comeAgain(): Promise<void> {
  if (topModal.value || isPressRunning() || [document.activeElement, typedIn].some(isFieldInView)) {
    setTimeout(comeAgain, LOOK_MS);
    return;
  }
  await flushSaves();
  location.reload();
}

function isFieldInView(element: EventTarget | null): boolean {
  return element instanceof HTMLElement && element.matches('input, textarea, select') && isDrawn(element);
}
