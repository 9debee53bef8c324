interface DateFieldProps {
  /** Heard, not seen. */
  label: string;
  /** "2026-03-05", or empty. */
  value: string;
  /** The latest day to choose. */
  max?: string | undefined;
  onChange(day: string): unknown;
}

export function DateField({ label, value, max, onChange }: DateFieldProps) {
  return (
    <input
      type="date"
      class="field-box date"
      aria-label={label}
      title={label}
      value={value}
      max={max || undefined}
      onChange={(event) => onChange(event.currentTarget.value)}
    />
  );
}
