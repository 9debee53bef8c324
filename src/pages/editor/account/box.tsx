import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { GuideLink } from '../frame/guide-link.tsx';
import { Button } from '../ui/index.ts';
import { editedBox } from './drafts.ts';

interface BoxProps {
  name: 'sites' | 'player';
  title: string;
  /** The page of the guide that tells where the names are found. */
  guide: string;
  /** Label and value of each name. An empty one isn't set, and a missing one not yet known. */
  values: readonly (readonly [label: string, value: string | undefined])[];
  /** The fields, in place of the values. */
  fields: ComponentChildren;
  onSave(): unknown;
  onCancel(): unknown;
  children?: ComponentChildren;
}

/** A part of the account panel: names to read, or to edit. */
export function Box({ name, title, guide, values, fields, onSave, onCancel, children }: BoxProps) {
  const isEdited = editedBox.value === name;
  const [isSaving, setSaving] = useState(false);
  const save = async () => {
    setSaving(true);
    await onSave();
    setSaving(false);
  };
  return (
    <section class="account-box">
      <header>
        <h3>{title}</h3>
        <GuideLink page={guide} />
        {!isEdited && (
          <Button
            dense
            onPress={() => {
              editedBox.value = name;
            }}
          >
            編集
          </Button>
        )}
      </header>
      {isEdited ? (
        <>
          {fields}
          <div class="account-buttons">
            <Button kind="main" busy={isSaving} onPress={save}>
              {isSaving ? '保存中…' : '保存'}
            </Button>
            <Button kind="quiet" onPress={onCancel}>
              キャンセル
            </Button>
          </div>
        </>
      ) : (
        <dl>
          {values.map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              {value ? <dd data-no-i18n>{value}</dd> : <dd class="account-unset">{value === '' && '未設定'}</dd>}
            </div>
          ))}
        </dl>
      )}
      {children}
    </section>
  );
}
