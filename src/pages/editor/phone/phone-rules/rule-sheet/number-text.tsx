import { TextField } from '../../../ui/index.ts';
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
      // "100 coins" is 100, and not an open end.
      tidy={(text) => text.replace(min < 0 ? /[^\p{Nd}.,．，٫-]/gu : /[^\p{Nd}.,．，٫]/gu, '')}
      value={value === null ? '' : String(value)}
      onChange={(text) => onChange(readNumber(text, bounds))}
    />
  );
}
