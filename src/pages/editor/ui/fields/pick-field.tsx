import type { ComponentChildren } from 'preact';
import { Menu } from '../floating/menu.tsx';

interface PickFieldProps<Value> {
  label: string;
  value: Value;
  options: readonly {
    value: Value;
    label: string;
    /** Before the label. */
    picture?: ComponentChildren;
    /** Behind it. */
    note?: ComponentChildren;
  }[];
  onChange(value: Value): unknown;
}

/** One of several that are known by their looks more than by their names. */
export function PickField<Value>({ label, value, options, onChange }: PickFieldProps<Value>) {
  const chosen = options.find((option) => option.value === value);
  return (
    <fieldset class="field" aria-label={label}>
      <span class="field-label">{label}</span>
      <Menu
        look="field"
        button={
          <>
            {chosen?.picture}
            <span class="pick-shown">
              <span>{chosen?.label ?? String(value)}</span>
              {chosen?.note}
            </span>
          </>
        }
        items={options.map((option) => ({
          label: option.label,
          picture: option.picture,
          note: option.note,
          chosen: option === chosen,
          onPress: () => onChange(option.value),
        }))}
      />
    </fieldset>
  );
}
