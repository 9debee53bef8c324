import { signal } from '@preact/signals';
import type { WebRoulette } from '../../../../rules/editor/rules.ts';
import { GuideLink } from '../../frame/guide-link.tsx';
import { place } from '../../frame/place.ts';
import { AddNamed, Button, DragList, Failed, Fold, NameAndColour, NamedRow, Reading, Window } from '../../ui/index.ts';
import { ItemEditor } from './item-editor.tsx';
import { loadRoulettes, roulettes, roulettesState } from './roulette-list.ts';
import { addRoulette, arrangeRoulettes, doDeleteRoulette } from './roulette-operations.ts';
import { SoundSettings } from './roulette-sound.tsx';
import { beginEditRoulette, editedRoulette, endEditRoulette, type RouletteEditing } from './tag-editing.ts';

const isOpen = signal(false);
/** Of a step that has none yet. */
let takeFirst: ((id: number) => unknown) | null = null;

/** `onFirst` gets the first one that is made there. */
export function openRouletteModal(onFirst: typeof takeFirst = null): void {
  takeFirst = onFirst;
  isOpen.value = true;
  void loadRoulettes();
}

function close() {
  endEditRoulette();
  isOpen.value = false;
}

async function add(named: Pick<WebRoulette, 'name' | 'color'>): Promise<boolean> {
  const made = await addRoulette(named);
  if (!made) return false;
  takeFirst?.(made.id);
  takeFirst = null;
  return true;
}

/** Is drawn once in the page: it is opened from cards, from steps and from the gift list's settings. */
export function RouletteWindow() {
  if (!isOpen.value) return null;
  return (
    <Window
      title={
        <span class="roulettes-title">
          ルーレットタグ管理
          <GuideLink page="roulette" label="ルーレットの使い方（使い方ガイドを開きます）" />
        </span>
      }
      onClose={close}
    >
      <p class="roulettes-note">
        ルーレットの候補ギフトをまとめる「タグ」です（例：低額／中額／高額、妨害／お助け）。✎で含めるギフトを選べます。ドラッグで並べ替えできます。
      </p>
      <RouletteList />
      <Fold title="新しいタグを追加" startsOpen={editedRoulette.value === null}>
        <AddNamed label="タグ名" placeholder="タグ名（例：低額／妨害）" onAdd={add} />
      </Fold>
      {place.inProgram && <SoundSettings />}
    </Window>
  );
}

function RouletteList() {
  const { value: all } = roulettes;
  const { value: state } = roulettesState;
  const { value: edited } = editedRoulette;
  if (!all) return state.is === 'failed' ? <Failed text={state.message} onRetry={loadRoulettes} /> : <Reading />;
  if (all.length === 0) return <p>ルーレットタグがありません。下のフォームから追加してください。</p>;
  return (
    <DragList tight items={all} keyOf={({ id }) => id} onMove={arrangeRoulettes}>
      {(roulette, order) =>
        roulette.id === edited?.id ? (
          <EditedRoulette editing={edited} />
        ) : (
          <NamedRow
            order={order}
            {...roulette}
            note={countOf(roulette)}
            onEdit={() => beginEditRoulette(roulette)}
            onDelete={() => doDeleteRoulette(roulette)}
          />
        )
      }
    </DragList>
  );
}

export function countOf({ mode, items, gifts }: WebRoulette): string {
  return mode === 'items' ? `${items.length}項目` : `${gifts.length}ギフト`;
}

function EditedRoulette({ editing }: { editing: RouletteEditing }) {
  const { value: draft } = editing.record.value;
  if (!draft) return null;
  return (
    <div class="roulette-edited">
      <NameAndColour
        startsFocused
        label="タグ名"
        {...draft}
        onChange={(fields) => editing.record.change(fields)}
        onCommit={endEditRoulette}
      >
        <Button onPress={endEditRoulette}>閉じる</Button>
      </NameAndColour>
      <ItemEditor editing={editing} draft={draft} />
    </div>
  );
}
