import { computed } from '@preact/signals';
import { flushEditor } from '../../../overlays/my-screen/index.ts';
import type { SavedRecord } from '../../saving/saved-record.ts';
import { editedSlot, layoutRecord } from './layouts.ts';

/** Undo of the edited slot. A move by arrow keys that still waits is a step, too. */
export const editedSteps: Pick<SavedRecord<object>, 'undo' | 'redo' | 'canUndo' | 'canRedo'> = {
  canUndo: computed(() => layoutRecord(editedSlot.value).canUndo.value),
  canRedo: computed(() => layoutRecord(editedSlot.value).canRedo.value),
  undo() {
    flushEditor();
    return layoutRecord(editedSlot.peek()).undo();
  },
  redo() {
    flushEditor();
    return layoutRecord(editedSlot.peek()).redo();
  },
};
