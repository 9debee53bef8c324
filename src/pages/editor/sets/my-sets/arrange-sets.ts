import type { WebSet } from '../../../../rules/editor/sets.ts';
import type { SetMarks } from './set-marks.ts';

/** So many sets that are neither pinned nor live stand in the list before "ほかのセットも見る". */
const SHOWN = 5;

/** The list's order stays. A set that is at work is never hidden. */
export function arrangeSets(sets: readonly WebSet[], marks: SetMarks): { shown: WebSet[]; hidden: WebSet[] } {
  const shown: WebSet[] = [];
  const hidden: WebSet[] = [];
  let ordinary = 0;
  for (const set of sets) {
    const { id, favorite } = set;
    if (favorite || id === marks.connected) shown.push(set);
    else if (ordinary < SHOWN) {
      ordinary++;
      shown.push(set);
    } else if (id === marks.using || marks.running.has(id)) shown.push(set);
    else hidden.push(set);
  }
  return { shown, hidden };
}
