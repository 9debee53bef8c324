import type { SavedRecord } from '../saving/saved-record.ts';
import { addNotice, pcToast } from '../ui/index.ts';

/** Ctrl+Z takes back what the streamer changed last in what is in view, Ctrl+Y and Ctrl+Shift+Z bring it back. */

interface Undoable extends Pick<SavedRecord<object>, 'undo' | 'redo'> {
  /** Says more than that it was done: what was, where one record stands for several. */
  tell?(done: string): string;
}
/** Null while nothing of the feature is in view. */
type InView = () => Undoable | null;

const TYPED =
  'textarea, [contenteditable], input:not([type], [data-entered]), input:is([type=text], [type=number], [type=search], [type=url], [type=email], [type=password], [type=tel])';

const registered: { inView: InView; hasWindow(): boolean }[] = [];

/** `hasWindow`: the feature's own window is open, in which its changes are made. Under any other the keys do nothing. */
export function registerUndo(inView: InView, hasWindow = () => false): void {
  registered.push({ inView, hasWindow });
}

export async function undoOrRedo(record: Undoable, which: 'undo' | 'redo'): Promise<void> {
  const saving = record[which]();
  if (!saving) {
    pcToast(which === 'undo' ? 'これ以上戻せません' : 'これ以上進められません');
    return;
  }
  const done = which === 'undo' ? '元に戻しました' : 'やり直しました';
  pcToast(record.tell?.(done) ?? done);
  // That may take long, and something else is said by then.
  if (!(await saving)) addNotice('戻せませんでした（保存に失敗）');
}

export function startUndoKeys(): void {
  document.addEventListener('keydown', (event) => {
    const which = whichOf(event);
    // A text that is being typed has an undo of its own.
    if (!which || document.activeElement?.matches(TYPED)) return;
    const windows = document.querySelectorAll('dialog:modal').length;
    for (const { inView, hasWindow } of registered) {
      const record = inView();
      if (!record) continue;
      if (windows > (hasWindow() ? 1 : 0)) return;
      event.preventDefault();
      void undoOrRedo(record, which);
      return;
    }
  });
}

function whichOf({ ctrlKey, metaKey, shiftKey, key }: KeyboardEvent): 'undo' | 'redo' | null {
  if (!ctrlKey && !metaKey) return null;
  const letter = key.toLowerCase();
  if (letter === 'z') return shiftKey ? 'redo' : 'undo';
  return letter === 'y' ? 'redo' : null;
}
