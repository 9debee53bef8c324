import { undoOrRedo } from '../../frame/undo-keys.ts';
import { Button } from '../../ui/index.ts';
import type { OpenedEffect } from '../records/effect-record.ts';

export function UndoButtons({ record }: Pick<OpenedEffect, 'record'>) {
  return (
    <>
      <Button
        kind="quiet"
        icon="undo"
        title="元に戻す（Ctrl+Z）"
        disabled={!record.canUndo.value}
        onPress={() => undoOrRedo(record, 'undo')}
      >
        戻す
      </Button>
      <Button
        kind="quiet"
        icon="redo"
        title="やり直す（Ctrl+Y）"
        disabled={!record.canRedo.value}
        onPress={() => undoOrRedo(record, 'redo')}
      >
        やり直す
      </Button>
    </>
  );
}
