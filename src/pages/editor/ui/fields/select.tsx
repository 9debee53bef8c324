import type { VNode } from 'preact';
import { useId } from 'preact/hooks';
import { Icon } from '../icon.tsx';
import { pageText } from '../words.ts';

interface SelectProps<Value> {
  label: string;
  /** The label is heard, not seen. */
  bare?: boolean;
  value: Value;
  options: readonly {
    value: Value;
    label: string;
    /** The label is a name that somebody gave, and no word to translate. */
    isName?: boolean;
    /** The key of its translation, for a word that means something else elsewhere. */
    textKey?: string;
    disabled?: boolean;
    /** The heading that it stands under, with those beside it that have the same. */
    group?: string | undefined;
  }[];
  disabled?: boolean;
  /** For rows that are tight. */
  dense?: boolean;
  onChange(value: Value): unknown;
}

export function Select<const Value>(props: SelectProps<Value>) {
  const { label, bare = false, value, options, disabled = false, dense = false, onChange } = props;
  const id = useId();
  const chosen = options.findIndex((option) => option.value === value);
  return (
    <div class={`field ${dense ? 'field-dense' : ''}`}>
      {!bare && (
        <label class="field-label" for={id}>
          {label}
        </label>
      )}
      <div class="select">
        <select
          id={id}
          class="field-box"
          aria-label={bare ? label : undefined}
          disabled={disabled}
          value={chosen}
          onChange={({ currentTarget: field }) => {
            const option = options[Number(field.value)];
            // Until the owner says so, nothing has changed.
            field.value = String(chosen);
            if (option) onChange(option.value);
          }}
        >
          {chosen < 0 && <option value={-1} hidden />}
          {inGroups(
            options.map((option, index) => ({
              group: option.group,
              // The place as value: one that equals its text would be translated with it.
              element: (
                <option
                  key={String(option.value)}
                  value={index}
                  disabled={option.disabled}
                  data-no-i18n={option.isName || undefined}
                  data-i18n-key={option.textKey}
                >
                  {option.label}
                </option>
              ),
            })),
          )}
        </select>
        <Icon name="open" />
      </div>
    </div>
  );
}

/** What is chosen most: good beside each other, and on a dark stream. */
const PRESETS = ['#e74c3c', '#1e5cff', '#22c55e', '#9b59b6', '#e67e22', '#14b8a6', '#eab308', '#ec4899'];

/** For below a colour field. */
export function ColourPresets({ onChange }: Pick<ColourFieldProps, 'onChange'>) {
  return (
    <div class="colour-presets">
      {PRESETS.map((colour) => (
        <button
          key={colour}
          type="button"
          title={colour}
          aria-label={colour}
          style={{ background: colour }}
          onClick={() => onChange(colour)}
        />
      ))}
    </div>
  );
}

function inGroups(options: readonly { group: string | undefined; element: VNode }[]): VNode[] {
  const groups: { name: string | undefined; elements: VNode[] }[] = [];
  for (const { group, element } of options) {
    const last = groups.at(-1);
    if (last && last.name === group) last.elements.push(element);
    else groups.push({ name: group, elements: [element] });
  }
  return groups.flatMap(({ name, elements }) =>
    name ? (
      <optgroup key={`under ${elements[0]?.key}`} label={pageText(name)}>
        {elements}
      </optgroup>
    ) : (
      elements
    ),
  );
}

interface ColourFieldProps {
  label: string;
  /** The label is heard, not seen. */
  bare?: boolean;
  /** "#rrggbb" */
  value: string;
  disabled?: boolean;
  onChange(colour: string): unknown;
}

export function ColourField({ label, bare = false, value, disabled = false, onChange }: ColourFieldProps) {
  return (
    <label class="colour" title={bare ? label : undefined}>
      <input
        type="color"
        aria-label={bare ? label : undefined}
        value={value}
        disabled={disabled}
        onInput={(event) => onChange(event.currentTarget.value)}
      />
      {!bare && label}
    </label>
  );
}
