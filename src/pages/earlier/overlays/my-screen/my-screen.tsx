import { useEffect } from 'preact/hooks';
import { StreamAddress } from '../../../editor/frame/stream-address.tsx';
import { LayoutCanvas } from '../../../editor/overlay/my-screen/layout-canvas.tsx';
import { Button, Failed, Reading, SaveState, Segments } from '../../../editor/ui/index.ts';
import {
  editedSlot,
  editSlot,
  openScreens,
  screenAt,
  screens,
  screensState,
  streamEditedSlot,
  streamedSlot,
} from './screens.ts';

const FAILED = 'マイ画面の読み込みに失敗しました。';

/** Several overlays in one browser source, where the streamer has put them. */
export function MyScreen() {
  useEffect(() => void openScreens(), []);
  const { is } = screensState.value;
  return (
    <article class="my-screen">
      <div class="my-screen-head">
        <StreamAddress query="?view=my" />
      </div>
      {screens.value && <SlotBar count={screens.value.myScreens.length} />}
      {is === 'there' && <EditedScreen key={editedSlot.value} slot={editedSlot.value} />}
      {is === 'failed' && <Failed text={FAILED} onRetry={openScreens} />}
      {(is === 'unread' || is === 'reading') && <Reading />}
    </article>
  );
}

function SlotBar({ count }: { count: number }) {
  const edited = editedSlot.value;
  const streamed = streamedSlot.value;
  const labelOf = (slot: number) => `枠${slot + 1}${slot === streamed ? ' ●配信中' : ''}`;
  return (
    <div class="my-screen-slots">
      <Segments
        low
        label="枠"
        value={edited}
        options={Array.from({ length: count }, (_, slot) => ({ value: slot, label: labelOf(slot) }))}
        onChange={editSlot}
      />
      <Button disabled={edited === streamed} onPress={streamEditedSlot}>
        {edited === streamed ? 'この枠を配信中' : 'この枠を配信で使う'}
      </Button>
      <SaveState state={screenAt(edited).record.state.value} />
    </div>
  );
}

function EditedScreen({ slot }: { slot: number }) {
  const screen = screenAt(slot);
  const { record } = screen;
  useEffect(() => void record.read(), [record]);
  if (record.value.value) return <LayoutCanvas slot={slot} own={screen} />;
  return record.hasReadFailed.value ? <Failed text={FAILED} onRetry={record.read} /> : <Reading />;
}
