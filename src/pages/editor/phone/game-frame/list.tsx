import { useSignal, useSignalEffect } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useState } from 'preact/hooks';
import { holdPreviews } from '../../overlay/overlay-cards/previews/index.ts';
import { Button, DragList, Icon, type IconName, JapaneseName } from '../../ui/index.ts';
import { AddSheet } from './add-sheet.tsx';
import type { FrameEditing } from './editing.ts';
import { alwaysShown, itemName } from './item-name.ts';
import { type Box, type FrameItem, fixedPlace, isButton, isOverlay, isSameBox } from './layout.ts';
import { eventName, pileOf, reordered, scaled } from './pile.ts';
import { shelfEntry } from './shelf/index.ts';

/** What stands in front of what, the front first. A row that is pressed brings what changes its item to the lower edge. */
export function StackingList({ editing }: { editing: FrameEditing }) {
  const { buttons, overlays, centre } = pileOf(editing.shown.value);
  const { value: selected } = editing.selected;
  const opened = useSignal('');
  const isAdding = useSignal(false);
  const edited = editing.shown.value.find(({ id }) => id === opened.value);
  // Another item was chosen on the stage, or this one has gone.
  useSignalEffect(() => {
    if (editing.selected.value !== opened.peek()) opened.value = '';
  });

  // The list can be closed while its slider is held.
  useEffect(() => () => holdPreviews(false), []);

  const row = (item: FrameItem, order?: ComponentChildren) => (
    <Row
      key={item.id}
      item={item}
      name={rowName(item, editing)}
      order={order}
      isSelected={item.id === selected}
      onOpen={() => {
        opened.value = item.id;
        editing.select(item.id);
      }}
      onHide={() => editing.change(editing.items.peek().map((one) => (one.id === item.id ? turned(one) : one)))}
    />
  );
  return (
    <div
      class={`pile ${edited ? 'pile-editing' : ''}`}
      onGotPointerCapture={() => holdPreviews(true)}
      onLostPointerCapture={() => holdPreviews(false)}
    >
      <small>手前</small>
      {buttons.map((item) => row(item))}
      <DragList
        tight
        items={overlays}
        keyOf={({ id }) => id}
        handle={({ id }) => (
          <>
            <Icon name={shelfEntry(id)?.icon ?? 'layers'} />
            <Icon name="drag" />
          </>
        )}
        onMove={(moved) => editing.change(reordered(editing.items.peek(), moved))}
      >
        {row}
      </DragList>
      {centre.map((item) => row(item))}
      <small>奥</small>
      <Button
        kind="main"
        icon="plus"
        onPress={() => {
          isAdding.value = true;
        }}
      >
        乗せる
      </Button>
      {edited && (
        <EditBar
          key={edited.id}
          editing={editing}
          item={edited}
          onDone={() => {
            opened.value = '';
          }}
        />
      )}
      {isAdding.value && (
        <AddSheet
          editing={editing}
          onClose={() => {
            isAdding.value = false;
          }}
        />
      )}
    </div>
  );
}

/** On the stage the button is an arrow. */
function rowName(item: FrameItem, { shape }: FrameEditing): string {
  const name = itemName(item, shape);
  return name === '↑' ? 'ジャンプ' : name;
}

function turned({ hide, ...item }: FrameItem): FrameItem {
  return hide ? item : { ...item, hide: true };
}

interface RowProps {
  item: FrameItem;
  name: string;
  order: ComponentChildren;
  isSelected: boolean;
  onOpen(): void;
  onHide(): void;
}

function Row({ item, name, order, isSelected, onOpen, onHide }: RowProps) {
  const { when, hide } = item;
  const ownIcon: IconName = isButton(item) ? 'up' : 'game';
  return (
    <div class={`pile-row ${isSelected ? 'pile-selected' : ''} ${hide ? 'pile-hidden' : ''}`}>
      {order ?? (
        <span class="pile-icon">
          <Icon name={ownIcon} />
        </span>
      )}
      <button type="button" class="pile-name" aria-pressed={isSelected} onClick={onOpen}>
        <strong>
          <JapaneseName text={name} />
        </strong>
        {isOverlay(item) &&
          (when ? (
            <span class="pile-when">
              <Icon name="bolt" />
              {eventName(when)}
            </span>
          ) : (
            <span>{alwaysShown()}</span>
          ))}
      </button>
      {isOverlay(item) && (
        <button type="button" class="pile-eye" aria-label={hide ? '出す' : '隠す'} onClick={onHide}>
          <Icon name={hide ? 'eyeOff' : 'eye'} />
        </button>
      )}
    </div>
  );
}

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

function EditBar({ editing, item, onDone }: EditBarProps) {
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
        <JapaneseName text={rowName(item, editing)} />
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
