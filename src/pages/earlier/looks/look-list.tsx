import { AddSlot, SlotRow } from '../../editor/overlay/looks/slot-list.tsx';
import { Empty, Failed } from '../../editor/ui/index.ts';
import { createLook, deleteLook, looks, looksState, openedLook, readLooks, renameLook, selectLook } from './looks.ts';

/** A press edits a look and shows it in the overlays. */
export function LookList() {
  const list = looks.value;
  const state = looksState.value;
  return (
    <section class="slots">
      <header class="slots-head">
        <h3>プロファイル</h3>
        {list && <span class="slots-count">{`(${list.profiles.length}/${list.limit})`}</span>}
      </header>
      {state.is === 'failed' && <Failed text={state.message} onRetry={() => readLooks()} />}
      {list?.profiles.length === 0 && <Empty icon="desktop" text="プロファイルがありません" />}
      {list?.profiles.map((look) => (
        <SlotRow
          key={look.id}
          name={look.name}
          isEdited={look.id === openedLook.value?.id}
          onSelect={() => selectLook(look)}
          onRename={(typed) => renameLook(look, typed)}
          onDelete={() => deleteLook(look)}
        />
      ))}
      {list && list.profiles.length < list.limit && <AddSlot onPress={createLook} />}
    </section>
  );
}
