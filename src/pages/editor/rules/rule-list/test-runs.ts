import { signal } from '@preact/signals';
import { type Answer, ask, failureText } from '../../saving/request.ts';
import { pcToast } from '../../ui/index.ts';

/** Time to turn to the game, where the effect is to be seen. */
const RUN_AFTER_MS = 2000;

/** How many runs of a rule wait, by its id. */
export const waitingRuns = signal<ReadonlyMap<number, number>>(new Map());

/**
 * Each press is a run of its own. It can't be taken back, also when another set is opened. `run`: how a page that isn't
 * the editor runs a rule.
 */
export function toggleExec(id: number, run: (id: number) => unknown = runByRoute): void {
  count(id, 1);
  setTimeout(() => {
    void run(id);
    count(id, -1);
  }, RUN_AFTER_MS);
}

function count(id: number, more: number) {
  const runs = (waitingRuns.value.get(id) ?? 0) + more;
  const others = [...waitingRuns.value].filter(([other]) => other !== id);
  waitingRuns.value = new Map(runs > 0 ? [...others, [id, runs]] : others);
}

async function runByRoute(id: number) {
  const text = textFor(await ask<{ message?: string }>('POST', `/api/web/actions/${id}/exec`));
  if (text) pcToast(text);
}

/** A run on a device is confirmed; that of a game is seen there. */
function textFor(answer: Answer<{ message?: string }>): string {
  if (answer.ok) return answer.data.message ?? '';
  const usual =
    answer.status === 409 ? 'PCアプリが起動していません（実行はPCアプリがします）' : '実行の依頼に失敗しました';
  return failureText(answer, usual);
}
