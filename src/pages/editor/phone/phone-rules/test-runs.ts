import { ask } from '../../saving/request.ts';
import { createTrialRuns } from '../../saving/trial-runs.ts';
import type { SaveStateValue } from '../../ui/index.ts';
import type { PhoneGame } from './phone-game.ts';
import { storedForm } from './rule-changes.ts';

const trials = createTrialRuns<string>();
/** How many trials of a rule are still to come, by its key. */
export const { waiting: waitingTests } = trials;

type Said = Extract<SaveStateValue, { message: string }>;

/** Tries a rule as it is saved, where its game is open. `say` hears how it went. */
export function testRule({ game, rules }: PhoneGame, key: string, say: (said: Said) => void): void {
  trials.runSoon(key, async () => {
    const rule = rules.list.peek()?.find((one) => one.key === key);
    if (!rule) return;
    const body = { name: 'test', rule: storedForm(rule) };
    const path = `/api/web/games/${encodeURIComponent(game.id)}/command`;
    const { ok, status, data } = await ask<{ listeners?: number }>('POST', path, { body });
    const screens = Number(data.listeners) || 0;
    if (!ok) say({ is: 'failed', message: `送れませんでした${status ? '' : '（通信エラー）'}` });
    else if (screens > 0) say({ is: 'done', message: `実行しました（ゲーム${screens}台）` });
    else
      say({
        is: 'refused',
        message: 'ゲームが繋がっていません。上の「開く」でゲームを開いてから押してください。',
      });
  });
}
