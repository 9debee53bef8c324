import { signal } from '@preact/signals';
import { useState } from 'preact/hooks';
import { AddNamed, DragList, EditNamed, Failed, NamedRow, Reading, Window } from '../../ui/index.ts';
import { flagList, loadFlags } from './flag-list.ts';
import { addFlag, arrangeFlags, doDeleteFlag, saveEditFlag } from './flag-operations.ts';

const isOpen = signal(false);

export function openFlagModal(): void {
  isOpen.value = true;
  if (!flagList.value.value?.length) void loadFlags();
}

/** Stands once beside the rules. */
export function FlagsWindow() {
  const [edited, setEdited] = useState<number | null>(null);
  if (!isOpen.value) return null;
  const close = () => {
    setEdited(null);
    isOpen.value = false;
  };
  return (
    <Window title="フラグ管理" onClose={close}>
      <p class="flags-note">
        アクションを分類する見出しです。並び順は「フラグ別ローテーション」テーマの表示順になります。ドラッグで並べ替えできます。
      </p>
      <FlagList edited={edited} onEdit={setEdited} />
      <AddNamed
        title="新しいフラグを追加"
        label="フラグ名"
        placeholder="フラグ名（例：妨害／お助け）"
        onAdd={async (fields) => fields.name.trim() !== '' && addFlag(fields)}
      />
    </Window>
  );
}

interface FlagListProps {
  /** At most one is. */
  edited: number | null;
  onEdit(id: number | null): unknown;
}

function FlagList({ edited, onEdit }: FlagListProps) {
  const { value: flags } = flagList.value;
  const { value: state } = flagList.state;
  if (!flags) return state.is === 'failed' ? <Failed text={state.message} onRetry={loadFlags} /> : <Reading />;
  if (flags.length === 0) return <p>フラグがありません。下のフォームから追加してください。</p>;
  return (
    <DragList tight items={flags} keyOf={({ id }) => id} onMove={arrangeFlags}>
      {(flag, order) =>
        flag.id === edited ? (
          <EditNamed
            label="フラグ名"
            {...flag}
            onSave={async (fields) => fields.name.trim() !== '' && saveEditFlag(flag.id, fields)}
            onEnd={() => onEdit(null)}
          />
        ) : (
          <NamedRow order={order} {...flag} onEdit={() => onEdit(flag.id)} onDelete={() => doDeleteFlag(flag)} />
        )
      }
    </DragList>
  );
}
