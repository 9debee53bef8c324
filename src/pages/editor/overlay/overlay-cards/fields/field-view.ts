import type { ComponentChildren } from 'preact';
import type { CardField } from '../../../../../rules/overlay/card-definition.ts';
import type { OverlayCard } from '../card/card.ts';

export interface FieldProps {
  /** Takes the changes: `card.change(field.k, value)`. */
  card: OverlayCard;
  field: CardField;
  /** As it was stored, by whatever version; else as the overlay begins. */
  value: unknown;
}

/** How a kind of setting is shown and changed. */
export type FieldView = (props: FieldProps) => ComponentChildren;

export function labelOf({ label, k }: CardField): string {
  return label ?? k;
}
