import { areNeedsTold } from '../../sets/my-sets/index.ts';
import { hintForNoNeeds } from './set-needs.ts';

/** Why the column beside the rules is empty. */
export function NeedsHint() {
  return !areNeedsTold.value && hintForNoNeeds.value && <p class="rules-hint">{hintForNoNeeds.value}</p>;
}
