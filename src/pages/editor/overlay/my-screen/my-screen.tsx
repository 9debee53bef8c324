import { useEffect, useState } from 'preact/hooks';
import { boot } from '../../boot.ts';
import { noStreamAddress, StreamAddress, streamAddress } from '../../frame/stream-address.tsx';
import { UndoButtons } from '../../frame/undo-buttons.tsx';
import { Button, Failed, LinkButton, pcToast, Reading } from '../../ui/index.ts';
import { SoundButton } from '../overlay-cards/index.ts';
import { isMyScreenShown } from './in-view.ts';
import { LayoutCanvas } from './layout-canvas.tsx';
import { editedSlot, layoutRecord, readSlots } from './layouts.ts';
import { SlotBar } from './slot-bar.tsx';
import { editedSteps } from './steps.ts';

/** Several overlays in one browser source, where the streamer has put them. */
export function MyScreen() {
  return (
    <article class="my-screen">
      <div class="my-screen-head">
        <StreamAddress query="?view=my" />
        <SoundButton />
        <UndoButtons record={editedSteps} />
      </div>
      <SlotBar />
      <EditedLayout />
      {boot.STUDIO_ALT_STAGE && <PhoneStage />}
    </article>
  );
}

/** What a phone streams: its camera, and overlays over it. */
function PhoneStage() {
  const address = streamAddress('?view=cam');
  return (
    <section class="my-screen-phone">
      <h3>スマホで配信する</h3>
      <p class="field-note">カメラの上にランキングや瓶を重ねる</p>
      <div class="my-screen-head">
        <StreamAddress query="?view=cam" />
        {address ? (
          <LinkButton outside href={address}>
            開く
          </LinkButton>
        ) : (
          <Button kind="quiet" onPress={() => pcToast(noStreamAddress())}>
            開く
          </Button>
        )}
      </div>
    </section>
  );
}

/** Whoever looks into another tab for a moment finds it as it was. */
const STAY_MS = 20_000;

/** Each part is a running page, and nobody needs those of a screen that was left. */
function useNeed(isShown: boolean): boolean {
  const [isStaying, setStaying] = useState(false);
  useEffect(() => {
    if (isShown) return setStaying(true);
    const timer = setTimeout(() => setStaying(false), STAY_MS);
    return () => clearTimeout(timer);
  }, [isShown]);
  return isShown || isStaying;
}

function EditedLayout() {
  const slot = editedSlot.value;
  const record = layoutRecord(slot);
  if (!useNeed(isMyScreenShown.value)) return null;
  if (record.value.value) return <LayoutCanvas key={slot} slot={slot} />;
  if (!record.hasReadFailed.value) return <Reading />;
  const readAgain = () => Promise.all([record.read(), readSlots()]);
  return <Failed text="読み込みに失敗しました。" onRetry={readAgain} />;
}
