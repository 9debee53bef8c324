import { useLayoutEffect, useState } from 'preact/hooks';
import { Button, JapaneseName } from '../../ui/index.ts';
import type { FrameEditing } from './editing.ts';
import { rowName } from './item-name.ts';
import { type Box, type FrameItem, fixedPlace, isOverlay, isSameBox } from './layout.ts';
import { scaled } from './pile.ts';

interface EditBarProps {
  editing: FrameEditing;
  item: FrameItem;
  onDone(): void;
}

const MIN = 40;
const MAX = 220;

function heldBox({ held }: FrameEditing, { id }: FrameItem): Box | null {
  const now = held.peek();
  return now?.id === id ? now.box : null;
}

/** At the lower edge, for the selected row: how large its item is, and the way out. */
export function EditBar({ editing, item, onDone }: EditBarProps) {
  /** What the slider has made of what. When the item was changed elsewhere, it begins anew. */
  const [sizing, setSizing] = useState<{ from: Box; to: Box; percent: number } | null>(null);
  const now = heldBox(editing, item) ?? item.box;
  const { from, percent } = sizing && isSameBox(sizing.to, now) ? sizing : { from: now, percent: 100 };
  // The row can close below the finger.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is another bar for another item.
  useLayoutEffect(() => () => void (heldBox(editing, item) && editing.savePreview()), []);

  return (
    <section class="pile-edit">
      <strong>
        <JapaneseName text={rowName(item, editing.shape)} />
      </strong>
      {isOverlay(item) && (
        <Button
          kind="danger"
          icon="close"
          onPress={() => {
            onDone();
            editing.change(editing.items.peek().filter(({ id }) => id !== item.id));
          }}
        >
          削除
        </Button>
      )}
      <Button onPress={onDone}>完了</Button>
      <label>
        大きさ
        <input
          class="slider"
          type="range"
          min={MIN}
          max={MAX}
          value={percent}
          disabled={item.id === 'game' && fixedPlace(editing.values.value, editing.shape) !== null}
          style={{ '--part': (percent - MIN) / (MAX - MIN) }}
          onInput={({ currentTarget }) => {
            const wanted = currentTarget.valueAsNumber;
            editing.preview(item.id, scaled(from, wanted / 100));
            setSizing({ from, to: heldBox(editing, item) ?? from, percent: wanted });
          }}
          onChange={editing.savePreview}
        />
      </label>
    </section>
  );
}
