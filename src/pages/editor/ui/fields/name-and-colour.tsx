import type { ComponentChildren } from 'preact';
import { useId, useRef, useState } from 'preact/hooks';
import { Button, IconButton } from '../parts/button.tsx';
import { usePress } from '../use-press.ts';
import { ColourField, ColourPresets } from './select.tsx';
import { TextField } from './text-field.tsx';

interface NameAndColourProps {
  /** What the name is called. */
  label: string;
  placeholder?: string;
  name: string;
  color: string;
  startsFocused?: boolean;
  onChange(fields: { name?: string; color?: string }): unknown;
  /** Enter. */
  onCommit(): unknown;
  onCancel?(): unknown;
  /** Its buttons. */
  children: ComponentChildren;
}

const MOST_LETTERS = 60;

/** All that a category of the streamer's own is made of. */
export function NameAndColour({ label, placeholder, name, color, onChange, children, ...props }: NameAndColourProps) {
  const change = (colour: string) => onChange({ color: colour });
  return (
    <div class="name-and-colour">
      <div>
        <ColourField bare label="色" value={color} onChange={change} />
        <TextField
          bare
          label={label}
          placeholder={placeholder}
          value={name}
          maxLength={MOST_LETTERS}
          onChange={(text) => onChange({ name: text })}
          {...props}
        />
        {children}
      </div>
      <ColourPresets onChange={change} />
    </div>
  );
}

interface AddNamedProps extends Pick<NameAndColourProps, 'label' | 'placeholder'> {
  title?: string;
  /** True when it is there. */
  onAdd(fields: { name: string; color: string }): Promise<boolean>;
}

interface NamedRowProps {
  /** Where it is put in order. */
  order: ComponentChildren;
  name: string;
  color: string;
  /** What is in it. */
  note?: string;
  onEdit(): unknown;
  onDelete(): unknown;
}

/** One of such things in its list. */
export function NamedRow({ order, name, color, note, onEdit, onDelete }: NamedRowProps) {
  const id = useId();
  return (
    <fieldset class="named-row" aria-labelledby={id}>
      {order}
      <span class="colour-dot" style={{ background: color }} />
      <span id={id} class="named-row-name" title={name} data-no-i18n>
        {name}
      </span>
      {note && <span class="named-row-note">{note}</span>}
      <IconButton icon="edit" label="編集" onPress={onEdit} />
      <IconButton icon="trash" label="削除" danger onPress={onDelete} />
    </fieldset>
  );
}

interface EditNamedProps extends Pick<NameAndColourProps, 'label' | 'name' | 'color'> {
  /** True when it is saved. */
  onSave(fields: { name: string; color: string }): Promise<boolean>;
  onEnd(): unknown;
}

/** In place of the row of one that is being changed. */
export function EditNamed({ label, name, color, onSave, onEnd }: EditNamedProps) {
  const [fields, setFields] = useState({ name, color });
  const newest = useRef(fields);
  newest.current = fields;
  const save = usePress(async () => {
    // What was typed meanwhile is still to be saved.
    if ((await onSave(fields)) && newest.current === fields) onEnd();
  });
  return (
    <NameAndColour
      startsFocused
      label={label}
      {...fields}
      onChange={(changed) => setFields((before) => ({ ...before, ...changed }))}
      onCommit={save}
      onCancel={onEnd}
    >
      <Button onPress={save}>保存</Button>
      <Button kind="quiet" onPress={onEnd}>
        取消
      </Button>
    </NameAndColour>
  );
}

/** Below a list of such things. */
export function AddNamed({ title, onAdd, ...words }: AddNamedProps) {
  const [fields, setFields] = useState({ name: '', color: '#e74c3c' });
  // For the button and Enter alike: one that is being added isn't added again.
  const add = usePress(async () => {
    // What is typed meanwhile is the next one's.
    if (await onAdd(fields)) setFields((now) => (now.name === fields.name ? { ...now, name: '' } : now));
  });
  return (
    <section class="add-named">
      {title && <h3>{title}</h3>}
      <NameAndColour
        {...words}
        {...fields}
        onChange={(changed) => setFields((before) => ({ ...before, ...changed }))}
        onCommit={add}
      >
        <Button icon="plus" onPress={add}>
          追加
        </Button>
      </NameAndColour>
    </section>
  );
}
