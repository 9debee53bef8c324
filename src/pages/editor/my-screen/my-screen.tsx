import { StreamAddress } from '../frame/stream-address.tsx';
import { undoOrRedo } from '../frame/undo-keys.ts';
import { SoundButton } from '../overlay-cards/index.ts';
import { Button, Failed, Reading } from '../ui/index.ts';
import { LayoutCanvas } from './layout-canvas.tsx';
import { editedSlot, layoutRecord } from './layouts.ts';
import { SlotBar } from './slot-bar.tsx';
import { editedSteps } from './steps.ts';

/** Several overlays in one browser source, where the streamer has put them. */
export function MyScreen() {
  const record = layoutRecord(editedSlot.value);
  return (
    <article class="my-screen">
      <div class="my-screen-head">
        <StreamAddress query="?view=my" />
        <SoundButton />
        <Button
          kind="quiet"
          icon="undo"
          title="元に戻す（Ctrl+Z）"
          disabled={!record.canUndo.value}
          onPress={() => undoOrRedo(editedSteps, 'undo')}
        >
          戻す
        </Button>
        <Button
          kind="quiet"
          icon="redo"
          title="やり直す（Ctrl+Y）"
          disabled={!record.canRedo.value}
          onPress={() => undoOrRedo(editedSteps, 'redo')}
        >
          やり直す
        </Button>
      </div>
      <SlotBar />
      <EditedLayout />
    </article>
  );
}

function EditedLayout() {
  const slot = editedSlot.value;
  const record = layoutRecord(slot);
  if (record.value.value) return <LayoutCanvas key={slot} slot={slot} />;
  return record.hasReadFailed.value ? <Failed text="読み込みに失敗しました。" onRetry={record.read} /> : <Reading />;
}
