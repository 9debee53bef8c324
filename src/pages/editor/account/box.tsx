import type { ComponentChildren, VNode } from 'preact';
import { useState } from 'preact/hooks';
import { GuideLink } from '../frame/guide-link.tsx';
import { Button } from '../ui/index.ts';
import { editedBox } from './drafts.ts';

interface BoxProps {
  name: string;
  title: string;
  /** The page of the guide that tells where the names are found. */
  guide?: string;
  editLabel?: string;
  /** Label and value of each name: a text, or words that say how it is. An empty one isn't set, a missing one not known. */
  values: readonly (readonly [label: string, value: string | VNode | undefined])[];
  /** The fields, in place of the values. */
  fields: ComponentChildren;
  onSave(): unknown;
  onCancel(): unknown;
  /** A further button beside the fields. */
  more?: ComponentChildren;
  children?: ComponentChildren;
}

/** A part of the account panel: names to read, or to edit. */
export function Box(props: BoxProps) {
  const { name, title, guide, editLabel = '編集', values, fields, onSave, onCancel, more, children } = props;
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
        {guide && <GuideLink page={guide} />}
        {!isEdited && (
          <Button
            dense
            onPress={() => {
              editedBox.value = name;
            }}
          >
            {editLabel}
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
            {more}
          </div>
        </>
      ) : (
        <dl>
          {values.map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              {value ? (
                <dd data-no-i18n={typeof value === 'string' || undefined}>{value}</dd>
              ) : (
                <dd class="account-unset">{value === '' && '未設定'}</dd>
              )}
            </div>
          ))}
        </dl>
      )}
      {children}
    </section>
  );
}
