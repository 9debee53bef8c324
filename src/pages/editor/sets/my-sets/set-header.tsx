import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { Button, TextField, useRowFocus } from '../../ui/index.ts';
import { SET_TITLE_ID } from './kept-focus.ts';

interface SetHeaderProps {
  name: string;
  /** What explains the page. */
  guide?: ComponentChildren;
  /** On the button while a name is typed. */
  saveLabel?: string;
  onBack(): unknown;
  /** The title comes back when its promise is through. False: what was typed stays in its field. */
  onRename(typed: string): unknown;
  /** At the end. */
  children?: ComponentChildren;
}

/** The open set's title, and the way back to the list. */
export function SetHeader({ name, guide, saveLabel = '名前を変更', onBack, onRename, children }: SetHeaderProps) {
  /** Null while the title is a title. */
  const [typed, setTyped] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  const save = async () => {
    if (isSaving) return;
    setSaving(true);
    const isThrough = (await onRename(typed ?? '')) !== false;
    setSaving(false);
    if (isThrough) setTyped(null);
  };
  const parts = useRowFocus<HTMLElement>();
  return (
    <header ref={parts} class="set-header">
      <Button kind="quiet" icon="back" onPress={onBack}>
        セット一覧
      </Button>
      {typed === null ? (
        <h1 id={SET_TITLE_ID} title={name} tabIndex={-1} data-no-i18n>
          {name}
        </h1>
      ) : (
        <TextField
          bare
          startsFocused
          label="セット名"
          value={typed}
          maxLength={100}
          onChange={setTyped}
          onCommit={save}
          onCancel={() => setTyped(null)}
        />
      )}
      {guide}
      <Button kind="quiet" busy={isSaving} onPress={() => (typed === null ? setTyped(name) : save())}>
        {typed === null ? '名前を変更' : saveLabel}
      </Button>
      {typed !== null && (
        <Button kind="quiet" onPress={() => setTyped(null)}>
          キャンセル
        </Button>
      )}
      {children}
    </header>
  );
}
