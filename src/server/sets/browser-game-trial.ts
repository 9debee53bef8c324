import type { Action } from '../../rules/records.ts';
import { textOf } from '../../rules/text.ts';
import { asRecord } from '../../rules/values.ts';
import { askSite } from '../lib/ask-site.ts';
import type { Services } from '../services.ts';

const LIMIT_MS = 10_000;

/**
 * The member site plays its browser games by itself when a gift comes. What the streamer only tries, it must be told.
 * Gives why nothing is to be seen.
 */
export async function tryInBrowserGames(
  config: Services['config'],
  { name, triggerType, triggerData, steps = [] }: Action,
): Promise<string | null> {
  const trigger = { ...triggerData, type: triggerType };
  try {
    for (const step of steps) {
      if (step?.type !== 'webgame' || !step.game) continue;
      const path = `/api/web/games/${encodeURIComponent(textOf(step.game))}/command`;
      const rule = { trigger, effect: step.pick, params: step.params, label: name };
      const { listeners } = asRecord(await askSite(config, path, { name: 'test', rule }, { timeLimitMs: LIMIT_MS }));
      if (!listeners) return 'ゲームが繋がっていません。上の「開く」でゲームを開いてから押してください。';
    }
    return null;
  } catch {
    return '送れませんでした';
  }
}
