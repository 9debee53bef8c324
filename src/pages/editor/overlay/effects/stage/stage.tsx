/*
 * Shows the streamer's screen with the effects' frames on it and lets them be moved, selected,
 * reset and removed. The layout, the list of effects and the open one are signals; `frames` and
 * `selectedFrame` are derived from them, and effects inside `Screen` hand them to the mounted
 * editor. What the streamer does there comes back through callbacks, which change the open effect
 * or tell the page behind. The editor is mounted once for each address, so later changes reach it
 * only through those effects, not through a render.
 */
import { computed, effect, signal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { type ChangedFrame, mountEditor } from '../../../../overlays/my-screen/index.ts';
import { streamAddress } from '../../../frame/stream-address.tsx';
import { UndoButtons } from '../../../frame/undo-buttons.tsx';
import { remember, remembered } from '../../../saving/browser-storage.ts';
import { Button, Reading } from '../../../ui/index.ts';
import { pageOf } from '../../my-screen/index.ts';
import { SoundButton } from '../../overlay-cards/index.ts';
import { colourOf } from '../list/colours.ts';
import { effects, findEffect } from '../records/effect-list.ts';
import { removeItem } from '../records/items.ts';
import { changeItems, edited, opened, selectedItem, switchTo } from '../records/opened.ts';
import { watchBackdrop } from './backdrop.ts';
import { hasFrame, resetFrame, tidyFrame } from './fit.ts';
import { framesOf, placeOnScreen } from './frames.ts';
import { myLayout, myLayoutState } from './my-layout.ts';

/**
 * Stored as '1' for hidden and '0' for shown; when nothing is stored, the parts are shown.
 */
const STORED = 'fxHideParts';
/** Only here: the stream has them as ever. */
const arePartsHidden = signal(remembered(STORED) === '1');
/**
 * Stands in while there is no layout, so that frames can be placed even after reading it has
 * failed.
 */
const NO_PARTS = { aspect: '9:16', items: [] } as const;

/**
 * With no effect open, `shown` is null and only the frames of the listed effects remain.
 */
const frames = computed(() => {
  const shown = edited.value;
  const id = opened.value?.id.value ?? null;
  return framesOf({ effects: effects.value ?? [], opened: shown && { id, effect: shown }, colourOf });
});
/**
 * Null as well when the selected item is a sound, a wait or a captcha, as these have no frame.
 */
const selectedFrame = computed(() => {
  const item = edited.value?.items.find(({ key }) => key === selectedItem.value);
  return item && hasFrame(item) ? `fx:${item.key}` : null;
});

/** The streamer's screen as it is on stream, and over it the frames of what the effects show. */
export function Stage() {
  const { is } = myLayoutState.value;
  const isHidden = arePartsHidden.value;
  return (
    <div class={`effects-stage ${isHidden ? 'effects-without-parts' : ''}`}>
      <div class="effects-bar">
        <SoundButton />
        {opened.value && <UndoButtons record={opened.value.record} />}
        <Button
          kind="quiet"
          icon={isHidden ? 'eye' : 'eyeOff'}
          title="裏に見えているマイ画面の部品（スマートバー・瓶など）を隠す／見せる。演出は見えたままです"
          onPress={() => {
            // `isHidden` is still the value of this render, so the stored one is its opposite. The
            // page behind hears of it with the next look of the backdrop's timer.
            arePartsHidden.value = !isHidden;
            remember(STORED, isHidden ? '0' : '1');
          }}
        >
          {isHidden ? 'マイ画面の部品を見せる' : 'マイ画面の部品を隠す'}
        </Button>
      </div>
      {myLayout.value || is === 'failed' ? <Screen key={streamAddress()} /> : <Reading />}
    </div>
  );
}

/** The page behind the frames is never loaded anew but for another address: something may play on it. */
function Screen() {
  const host = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const { current: box } = host;
    const address = streamAddress('?view=my');
    const select = (key: string | null) => {
      // The open effect's frames are called `fx:12`, by item key, those of others `fx:o7_2`, by
      // effect id and place. For the first form `id` is undefined here; for the second `own`
      // becomes NaN and equals no key. A null key matches neither, so `selectedItem` stays.
      const [, id, place] = /^fx:o(\d+)_(\d+)$/.exec(key ?? '') ?? [];
      const other = findEffect(Number(id));
      const own = Number(key?.replace('fx:', ''));
      if (other) {
        // When the switch didn't happen, the editor goes back to the frame that was selected
        // before.
        void switchTo(other, { item: Number(place) }).then((isOther) => isOther || stage?.select(selectedFrame.peek()));
      } else if (edited.peek()?.items.some((item) => item.key === own)) {
        selectedItem.value = own;
      }
    };
    const stage = mountEditor(box, myLayout.peek() ?? NO_PARTS, {
      readOnlyParts: true,
      ...(address && { backdrop: `${address}&fxpreview=1` }),
      addressOf: pageOf,
      extras: frames.peek(),
      onSelect: select,
      onExtras: takeFrames,
      // This only passes the position on to the page behind; the effect itself changes in
      // `takeFrames`.
      onExtrasMove: (frame) => follow(frame),
      onExtrasReset: (id) => resetFrame(Number(id)),
      onExtrasRemove: (id) => removeItem(Number(id)),
    });
    if (!box || !stage) return;

    const page = box.querySelector<HTMLIFrameElement>('.msed-backdrop');
    const backdrop =
      page &&
      watchBackdrop(page, {
        arePartsHidden: () => arePartsHidden.peek(),
        onPlaying: (count) => box.classList.toggle('msed-playing', count > 0),
      });

    function follow({ id: key, x, y, w, h, back }: Omit<ChangedFrame, 'locked'>) {
      // A new effect has no id until it is stored, so nothing is sent for it. Places are counted
      // without captchas: of a captcha, a video and an image, the image has place 1.
      const id = opened.peek()?.id.peek();
      const i = placeOnScreen(edited.peek()?.items ?? [], key);
      if (id && i !== -1) backdrop?.move({ id, i, r: { x, y, w, h }, back });
    }
    function takeFrames(changed: readonly ChangedFrame[]) {
      for (const frame of changed) follow(frame);
      // All changed frames go into one change of the items. Those without a changed frame are
      // returned as they are.
      changeItems((items) =>
        items.map((item) => {
          const frame = changed.find(({ id }) => id === item.key);
          if (!frame) return item;
          const { back, locked } = frame;
          // `tidyFrame` rounds to one decimal, 33.333 to 33.3, and keeps the four measures alone,
          // so the frame's id and other fields don't get into `rect`.
          return { ...item, rect: tidyFrame(frame), layer: back ? 'back' : 'front', locked };
        }),
      );
    }

    const stops = [
      effect(() => stage.show(myLayout.value ?? NO_PARTS)),
      effect(() => {
        // The frames go first, so that a newly added one is there when it is to be selected.
        stage.setExtras(frames.value);
        stage.select(selectedFrame.value);
      }),
    ];
    // The effects stop first, so none of them can call a stage that is already closed.
    return () => {
      for (const stop of stops) stop();
      backdrop?.close();
      stage.close();
    };
  }, []);
  return <div ref={host} />;
}
