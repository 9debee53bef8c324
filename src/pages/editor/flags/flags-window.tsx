import { signal } from '@preact/signals';
import { useState } from 'preact/hooks';
import type { WebFlag } from '../../../rules/editor-records.ts';
import {
  Button,
  ColourField,
  ColourPresets,
  DragList,
  Failed,
  IconButton,
  Reading,
  TextField,
  usePress,
  Window,
} from '../ui/index.ts';
import { flagList, loadFlags } from './flag-list.ts';
import { Dot } from './flag-menu.tsx';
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
        アクションを分類する見出しです。並び順は「フラグ別ローテーション」テーマの表示順になります。ドラッグ（≡）で並べ替えできます。
      </p>
      <FlagList edited={edited} onEdit={setEdited} />
      <NewFlag />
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
          <EditedFlag flag={flag} onEnd={() => onEdit(null)} />
        ) : (
          <div class="flag-row">
            {order}
            <Dot {...flag} />
            <span class="flag-name" title={flag.name} data-no-i18n>
              {flag.name}
            </span>
            <IconButton icon="edit" label="編集" onPress={() => onEdit(flag.id)} />
            <IconButton icon="trash" label="削除" danger onPress={() => doDeleteFlag(flag)} />
          </div>
        )
      }
    </DragList>
  );
}

const MOST_LETTERS = 60;

function EditedFlag({ flag, onEnd }: { flag: WebFlag; onEnd(): unknown }) {
  const [{ name, color }, setFields] = useState(flag);
  const change = (fields: Partial<WebFlag>) => setFields((before) => ({ ...before, ...fields }));
  const save = usePress(async () => {
    if (name.trim() && (await saveEditFlag(flag.id, { name, color }))) onEnd();
  });
  return (
    <div class="flag-form">
      <div class="flag-fields">
        <ColourField bare label="色" value={color} onChange={(colour) => change({ color: colour })} />
        <TextField
          bare
          startsFocused
          label="フラグ名"
          value={name}
          maxLength={MOST_LETTERS}
          onChange={(text) => change({ name: text })}
          onCommit={save}
          onCancel={onEnd}
        />
        <Button onPress={save}>保存</Button>
        <Button kind="quiet" onPress={onEnd}>
          取消
        </Button>
      </div>
      <ColourPresets onChange={(colour) => change({ color: colour })} />
    </div>
  );
}

function NewFlag() {
  const [name, setName] = useState('');
  const [color, setColor] = useState('#e74c3c');
  // For the button and Enter alike: a flag that is being added isn't added again.
  const add = usePress(async () => {
    if (name.trim() && (await addFlag({ name, color }))) setName('');
  });
  return (
    <section class="flag-form">
      <h3>新しいフラグを追加</h3>
      <div class="flag-fields">
        <ColourField bare label="色" value={color} onChange={setColor} />
        <TextField
          bare
          label="フラグ名"
          placeholder="フラグ名（例：妨害／お助け）"
          value={name}
          maxLength={MOST_LETTERS}
          onChange={setName}
          onCommit={add}
        />
        <Button icon="plus" onPress={add}>
          追加
        </Button>
      </div>
      <ColourPresets onChange={setColor} />
    </section>
  );
}
