import { type Answer, ask, failureText } from '../../saving/request.ts';
import { createTrialRuns } from '../../saving/trial-runs.ts';
import { pcToast } from '../../ui/index.ts';

const runs = createTrialRuns<number>();
/** How many runs of a rule wait, by its id. */
export const { waiting: waitingRuns } = runs;

/** Also when another set is opened meanwhile. `run`: how a page that isn't the editor runs a rule. */
export function toggleExec(id: number, run: (id: number) => unknown = runByRoute): void {
  runs.runSoon(id, () => run(id));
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
