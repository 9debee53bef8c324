import { useState } from 'preact/hooks';
import type { WebSlot } from '../../../rules/editor/sets.ts';
import { Empty, Failed, Icon, IconButton, TextField, usePress } from '../ui/index.ts';
import { editedSlot } from './settings.ts';
import { addSlot, deleteSlot, readSlots, renameSlot, selectSlot, slots, slotsState, wishedSlot } from './slots.ts';

/** The looks that the open set has ready. A press puts one on stream, and opens it for changes. */
export function SlotList() {
  const list = slots.value;
  const state = slotsState.value;
  return (
    <section class="slots">
      <header class="slots-head">
        <h3>プロファイル</h3>
        {list && <span class="slots-count">{`(${list.slots.length}/${list.limit})`}</span>}
      </header>
      {state.is === 'failed' && <Failed text={state.message} onRetry={() => readSlots()} />}
      {list?.slots.length === 0 && (
        <Empty icon="desktop" text="プロファイルがありません。下の「＋ プロファイルを追加」で作成してください。" />
      )}
      {list?.slots.map((slot) => (
        <SlotRow key={slot.slot} slot={slot} isOnly={list.slots.length === 1} />
      ))}
      {list && list.slots.length < list.limit && <AddSlot />}
    </section>
  );
}

function SlotRow({ slot: { slot, name }, isOnly }: { slot: WebSlot; isOnly: boolean }) {
  const [isRenaming, setRenaming] = useState(false);
  const [typed, setTyped] = useState(name);
  const press = usePress(() => selectSlot(slot));
  const startRename = () => {
    setTyped(name);
    setRenaming(true);
  };
  const save = usePress(async (text: string) => {
    if (await renameSlot(slot, text)) setRenaming(false);
  });
  return (
    <div class="slot">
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
          onCancel={() => setRenaming(false)}
        />
      ) : (
        <button
          type="button"
          class="list-row"
          aria-current={slot === editedSlot.value}
          title="ダブルクリックで名前変更"
          onClick={press}
          onDblClick={startRename}
        >
          <span class="list-row-name" title={name} data-no-i18n>
            {name}
          </span>
          {slot === wishedSlot.value && <span class="ring" />}
        </button>
      )}
      {!isRenaming && <IconButton icon="edit" label="名前変更" onPress={startRename} />}
      {!isRenaming && !isOnly && <IconButton danger icon="trash" label="削除" onPress={() => deleteSlot(slot)} />}
    </div>
  );
}

function AddSlot() {
  return (
    <button type="button" class="list-row" onClick={usePress(addSlot)}>
      <Icon name="plus" />
      プロファイルを追加
    </button>
  );
}
