import { signal } from '@preact/signals';
import { pcToast } from '../../ui/index.ts';

const MESSAGE_MS = 6_000;
let timer: ReturnType<typeof setTimeout> | undefined;

export const isPanelOpen = signal(false);
/** What came of the last press, for the foot of the panel. */
export const message = signal('');

/** With the panel closed, the toast says it. */
export function ttsMsg(text: string): void {
  if (!isPanelOpen.peek()) {
    pcToast(text);
    return;
  }
  message.value = text;
  clearTimeout(timer);
  timer = setTimeout(() => {
    message.value = '';
  }, MESSAGE_MS);
}
