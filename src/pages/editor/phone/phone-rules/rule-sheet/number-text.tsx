import { numberSigns, TextField } from '../../../ui/index.ts';
import { readNumber } from './rule-draft.ts';

interface NumberTextProps {
  label: string;
  /** The label is heard, not seen. */
  bare?: boolean;
  placeholder?: string;
  value: number | null;
  min?: number;
  max?: number;
  step?: number | undefined;
  /** Null for an empty field. */
  onChange(value: number | null): unknown;
}

/** A number that may be absent. What was typed becomes the nearest possible one when the field is left. */
export function NumberText({ label, bare = false, placeholder, value, onChange, ...bounds }: NumberTextProps) {
  const { min = 0, step } = bounds;
  const isWhole = step !== undefined && Number.isInteger(step) && Number.isInteger(min);
  return (
    <TextField
      label={label}
      bare={bare}
      placeholder={placeholder}
      keypad={isWhole ? 'numeric' : 'decimal'}
      tidy={(text) => numberSigns(text, { negative: min < 0 })}
      value={value === null ? '' : String(value)}
      onChange={(text) => onChange(readNumber(text, bounds))}
    />
  );
}
