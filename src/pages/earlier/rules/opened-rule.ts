import { signal } from '@preact/signals';
import type { Action } from '../../../rules/records.ts';

export interface OpenedRule {
  setId: number;
  /** As it was when its window was opened. Null for a new one. */
  rule: Action | null;
}

/** What the rule window shows. Null while it is closed. A push leaves it alone. */
export const openedRule = signal<OpenedRule | null>(null);
