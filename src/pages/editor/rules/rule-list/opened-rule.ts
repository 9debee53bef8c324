import { type ReadonlySignal, signal } from '@preact/signals';
import type { WebAction } from '../../../../rules/editor/rules.ts';
import { actions, actionsSetId } from './rules.ts';

/** What the rule window shows. A new record for each opening: a late answer belongs to the one that asked. */
export interface OpenedRule {
  setId: number;
  /** Null for a new rule. */
  rule: WebAction | null;
}

const opened = signal<OpenedRule | null>(null);
/** Null while the window is closed. */
export const openedRule: ReadonlySignal<OpenedRule | null> = opened;

export function openNew(): void {
  if (actionsSetId.value !== null) opened.value = { setId: actionsSetId.value, rule: null };
}

export function openEdit(id: number): void {
  const rule = actions.value?.find((one) => one.id === id);
  if (rule && actionsSetId.value !== null) opened.value = { setId: actionsSetId.value, rule };
}

/** Closes it, unless something else has been opened since. */
export function closeRule(which: OpenedRule): void {
  if (opened.value === which) opened.value = null;
}
