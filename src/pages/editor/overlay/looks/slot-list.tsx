import { useId, useState } from 'preact/hooks';
import type { WebSlot } from '../../../../rules/editor/sets.ts';
import { Empty, Failed, Icon, IconButton, TextField, usePress, useRowFocus } from '../../ui/index.ts';
import { editedSlot } from './settings.ts';
import { addSlot, deleteSlot, readSlots, renameSlot, selectSlot, slots, slotsState, wishedSlot } from './slots.ts';

/** The looks that the open set has ready. A press puts one on stream, and opens it for changes. */
export function SlotList() {
  const list = slots.value;
  const state = slotsState.value;
  const rows = useRowFocus<HTMLDivElement>();
  // The button below them goes with the last one that can be added.
  const parts = useRowFocus<HTMLElement>();
  return (
    <section ref={parts} class="slots">
      <header class="slots-head">
        <h3>プロファイル</h3>
        {list && <span class="slots-count">{`(${list.slots.length}/${list.limit})`}</span>}
      </header>
      {state.is === 'failed' && <Failed text={state.message} onRetry={() => readSlots()} />}
      {list?.slots.length === 0 && (
        <Empty icon="desktop" text="プロファイルがありません。下の「＋ プロファイルを追加」で作成してください。" />
      )}
      <div ref={rows}>
        {list?.slots.map((slot) => (
          <Slot key={slot.slot} slot={slot} isOnly={list.slots.length === 1} />
        ))}
      </div>
      {list && list.slots.length < list.limit && <AddSlot onPress={addSlot} />}
    </section>
  );
}

function Slot({ slot: { slot, name }, isOnly }: { slot: WebSlot; isOnly: boolean }) {
  return (
    <SlotRow
      name={name}
      isEdited={slot === editedSlot.value}
      isComing={slot === wishedSlot.value}
      // The next press may come before this one has arrived, also on the same row.
      onSelect={() => void selectSlot(slot)}
      onRename={(typed) => renameSlot(slot, typed)}
      onDelete={isOnly ? undefined : () => deleteSlot(slot)}
    />
  );
}

interface SlotRowProps {
  name: string;
  isEdited: boolean;
  /** It was pressed and isn't on stream yet. */
  isComing?: boolean;
  onSelect(): unknown;
  /** False when the name can be sent once more. */
  onRename(typed: string): Promise<boolean>;
  /** Not for one that has to stay. */
  onDelete: (() => unknown) | undefined;
}

export function SlotRow({ name, isEdited, isComing = false, onSelect, onRename, onDelete }: SlotRowProps) {
  const id = useId();
  const [renamed, setRenamed] = useState<string | null>(null);
  // When another slot has moved up into this row, what was typed isn't for it.
  const isRenaming = renamed === name;
  const [typed, setTyped] = useState(name);
  const parts = useRowFocus<HTMLFieldSetElement>();
  const press = usePress(() => onSelect());
  const startRename = () => {
    setTyped(name);
    setRenamed(name);
  };
  const save = usePress(async (text: string) => {
    if (await onRename(text)) setRenamed(null);
  });
  return (
    <fieldset ref={parts} class="slot" aria-labelledby={id}>
      {isRenaming ? (
        <TextField
          bare
          dense
          startsFocused
          label="プロファイル名"
          value={typed}
          maxLength={60}
          onChange={setTyped}
          onCommit={save}
          onLeave={save}
          onCancel={() => setRenamed(null)}
        />
      ) : (
        <button
          type="button"
          class="list-row"
          aria-current={isEdited}
          title="ダブルクリックで名前変更"
          onClick={press}
          onDblClick={startRename}
        >
          <span id={id} class="list-row-name" title={name} data-no-i18n>
            {name}
          </span>
          {isComing && <span class="ring" />}
        </button>
      )}
      {!isRenaming && <IconButton icon="edit" label="名前変更" onPress={startRename} />}
      {!isRenaming && onDelete && <IconButton danger icon="trash" label="削除" onPress={onDelete} />}
    </fieldset>
  );
}

export function AddSlot({ onPress }: { onPress(): unknown }) {
  return (
    <button type="button" class="list-row" onClick={usePress(() => onPress())}>
      <Icon name="plus" />
      プロファイルを追加
    </button>
  );
}
