/** What is on or off, and one of a few. They show what they are told, not what was pressed. */
import type { ComponentChildren } from 'preact';
import { Icon, type IconName } from '../icon.tsx';
import { usePress } from '../use-press.ts';

interface OnOffProps {
  on: boolean;
  label: string;
  /** The label is heard, not seen. */
  bare?: boolean;
  disabled?: boolean;
  /** While its promise runs, further presses do nothing. */
  onChange(on: boolean): unknown;
}

export function Switch({ on, label, bare = false, disabled = false, onChange }: OnOffProps) {
  const press = usePress(onChange);
  return (
    <button
      type="button"
      class="switch"
      role="switch"
      aria-checked={on}
      aria-label={bare ? label : undefined}
      title={bare ? label : undefined}
      disabled={disabled}
      onClick={() => press(!on)}
    >
      <span class="switch-track" />
      {!bare && label}
    </button>
  );
}

export function TickBox({ on, label, bare = false, disabled = false, onChange }: OnOffProps) {
  const press = usePress(onChange);
  return (
    // biome-ignore lint/a11y/useSemanticElements: the browser's own changes itself when it is pressed.
    <button
      type="button"
      class="tick"
      role="checkbox"
      aria-checked={on}
      aria-label={bare ? label : undefined}
      title={bare ? label : undefined}
      disabled={disabled}
      onClick={() => press(!on)}
    >
      <span class="tick-box">{on && <Icon name="check" />}</span>
      {!bare && label}
    </button>
  );
}

interface SegmentsProps<Value> {
  /** Heard, and seen only when it is `labelled`. */
  label: string;
  labelled?: boolean;
  value: Value;
  /** With icons the parts are tall, the icon above its label. */
  options: readonly { value: Value; label: string; icon?: IconName; title?: string }[];
  /** The icons stand before their labels. */
  low?: boolean;
  disabled?: boolean;
  onChange(value: Value): unknown;
}

export function Segments<Value extends string | number | boolean | null>(props: SegmentsProps<Value>) {
  const { label, labelled = false, value, options, low = false, disabled = false, onChange } = props;
  const press = usePress(onChange);
  const segments = (
    <fieldset class={`segments ${low ? 'segments-low' : ''}`} aria-label={label}>
      {options.map((option) => (
        <button
          key={String(option.value)}
          type="button"
          class="segment"
          title={option.title}
          disabled={disabled}
          aria-pressed={option.value === value}
          onClick={() => press(option.value)}
        >
          {option.icon && <Icon name={option.icon} />}
          {option.label}
        </button>
      ))}
    </fieldset>
  );
  if (!labelled) return segments;
  return (
    <div class="field">
      <span class="field-label">{label}</span>
      {segments}
    </div>
  );
}

interface ChipProps {
  chosen: boolean;
  icon?: IconName | undefined;
  /** As it is written. */
  count?: number | string | undefined;
  /** Its name, where nothing but an icon is seen. */
  label?: string | undefined;
  onPress(): unknown;
  children?: ComponentChildren;
}

/** One of the filters above a list. */
export function Chip({ chosen, icon, count, label, onPress, children }: ChipProps) {
  return (
    <button
      type="button"
      class="chip"
      aria-pressed={chosen}
      aria-label={label}
      title={label}
      onClick={usePress(() => onPress())}
    >
      {icon && <Icon name={icon} />}
      {children}
      {count !== undefined && <span class="chip-count">{count}</span>}
    </button>
  );
}
