import type { WebAction } from '../../../../rules/editor/rules.ts';
import { ask } from '../../saving/request.ts';
import { readSets } from '../../sets/my-sets/index.ts';

/** What was deleted elsewhere, when a rule's save finds nothing to change. Null: nothing, or nobody can tell. */
export async function whatIsGone(setId: number, rule: WebAction | null): Promise<'set' | 'rule' | null> {
  const sets = await readSets();
  if (!sets.ok) return null;
  if (!sets.data.some(({ id }) => id === setId)) return 'set';
  const rules = await ask<{ actions: readonly WebAction[] }>('GET', `/api/web/actions?setId=${setId}`);
  return rules.ok && rule && !rules.data.actions.some(({ id }) => id === rule.id) ? 'rule' : null;
}
