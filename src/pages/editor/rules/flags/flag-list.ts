import type { WebFlag } from '../../../../rules/editor/rules.ts';
import { listOf, nameOf, number, recordOf, shaped, text } from '../../../../rules/shape.ts';
import { askFor } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';

const FLAG = recordOf<WebFlag>({ id: number, name: nameOf, color: text });

/** In the order in which overlays show them. */
export const flagList = createStore<readonly WebFlag[]>(() =>
  askFor('/api/web/flags', ({ flags }: { flags?: unknown }) => shaped(listOf(FLAG), flags)),
);
export const { value: flags } = flagList;

export function loadFlags(): Promise<boolean> {
  return flagList.read();
}

/** Null for a rule without one, and for one whose flag is gone. */
export function flagOf({ flagId }: { flagId: number | null }): WebFlag | null {
  return flags.value?.find(({ id }) => id === flagId) ?? null;
}
