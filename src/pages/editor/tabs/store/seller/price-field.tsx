import type { RefObject } from 'preact';

interface PriceFieldProps {
  field: RefObject<HTMLInputElement | null>;
  value?: string;
  /** What stands there at first, where nobody needs to know what is typed. */
  startsWith?: number;
  isMonthly: boolean;
  onChange?(text: string): unknown;
}

/** The member site judges the price. */
export function PriceField({ field, value, startsWith, isMonthly, onChange }: PriceFieldProps) {
  return (
    <span class="store-price">
      <input
        ref={field}
        class="field-box"
        type="number"
        required
        min={100}
        step={10}
        aria-label="値段"
        {...(value === undefined ? { defaultValue: startsWith } : { value })}
        onInput={({ currentTarget }) => onChange?.(currentTarget.value)}
        // With the focus it would take the scrolling of the page for another price.
        onWheel={({ currentTarget }) => currentTarget.blur()}
      />
      {isMonthly ? '円（税込）／月' : '円（税込）'}
    </span>
  );
}

/** Null for an emptied field, which would give the work away: then the browser says that it must be filled in. */
export function priceIn({ current: field }: RefObject<HTMLInputElement | null>): number | null {
  if (!field) return null;
  if (field.value !== '') return field.valueAsNumber;
  field.reportValidity();
  return null;
}
