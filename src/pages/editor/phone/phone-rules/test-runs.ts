import { type ReadonlySignal, signal } from '@preact/signals';
import { ask } from '../../saving/request.ts';
import type { SaveStateValue } from '../../ui/index.ts';
import type { PhoneGame } from './phone-game.ts';
import { storedForm } from './rule-changes.ts';

/** Time to notice a wrong press, and to look at the game. */
const RUN_AFTER_MS = 2000;

const waiting = signal<ReadonlyMap<string, number>>(new Map());
/** How many trials of a rule are still to come, by its key. */
export const waitingTests: ReadonlySignal<ReadonlyMap<string, number>> = waiting;

type Said = Extract<SaveStateValue, { message: string }>;

/** Tries a rule as it is saved, where its game is open. Each press is a trial of its own, and `say` hears how it went. */
export function testRule({ game, rules }: PhoneGame, key: string, say: (said: Said) => void): void {
  count(key, 1);
  setTimeout(async () => {
    count(key, -1);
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
        message: 'ゲームが繋がっていません。下の「開く」でゲームを開いてから押してください。',
      });
  }, RUN_AFTER_MS);
}

function count(key: string, more: number) {
  const left = (waiting.peek().get(key) ?? 0) + more;
  const others = [...waiting.peek()].filter(([other]) => other !== key);
  waiting.value = new Map(left > 0 ? [...others, [key, left]] : others);
}
