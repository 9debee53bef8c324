import { useSignal, useSignalEffect } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useEffect } from 'preact/hooks';
import { holdPreviews } from '../../overlay/overlay-cards/previews/index.ts';
import { Button, DragList, Icon, type IconName, JapaneseName } from '../../ui/index.ts';
import { AddSheet } from './add-sheet.tsx';
import { EditBar } from './edit-bar.tsx';
import type { FrameEditing } from './editing.ts';
import { alwaysShown, rowName } from './item-name.ts';
import { type FrameItem, isButton, isOverlay } from './layout.ts';
import { eventName, pileOf, reordered } from './pile.ts';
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
      name={rowName(item, editing.shape)}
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
