import type { SavedRecord } from '../saving/saved-record.ts';
import { Button } from '../ui/index.ts';
import { undoOrRedo } from './undo-keys.ts';

interface UndoButtonsProps {
  record: Pick<SavedRecord<object>, 'undo' | 'redo' | 'canUndo' | 'canRedo'>;
}

/** The same as Ctrl+Z and Ctrl+Y: each press is a step, also while the one before is being saved. */
export function UndoButtons({ record }: UndoButtonsProps) {
  return (
    <>
      <Button
        kind="quiet"
        icon="undo"
        title="元に戻す（Ctrl+Z）"
        disabled={!record.canUndo.value}
        onPress={() => void undoOrRedo(record, 'undo')}
      >
        戻す
      </Button>
      <Button
        kind="quiet"
        icon="redo"
        title="やり直す（Ctrl+Y）"
        disabled={!record.canRedo.value}
        onPress={() => void undoOrRedo(record, 'redo')}
      >
        やり直す
      </Button>
    </>
  );
}
