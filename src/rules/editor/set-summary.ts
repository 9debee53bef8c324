import type { Action } from '../records.ts';
import { asRecord } from '../values.ts';
import type { WebSet } from './sets.ts';

const SHOWN_RULES = 6;

/** What the card of a set shows of its rules. */
export function summarizeRules(
  rules: readonly Pick<Action, 'name' | 'triggerType' | 'triggerData' | 'steps'>[],
): Pick<WebSet, 'actionCount' | 'icons' | 'webGames'> {
  const steps = rules.flatMap((rule) => (rule.steps ?? []).map(asRecord));
  const games = steps.flatMap(({ type, game }) => (type === 'webgame' && typeof game === 'string' ? game : []));
  return {
    actionCount: rules.length,
    icons: rules.slice(0, SHOWN_RULES).map(({ name, triggerType, triggerData }) => ({
      type: triggerType || 'gift',
      name,
      giftName: textOrNull(triggerData.giftName),
      giftId: textOrNull(triggerData.giftId),
    })),
    webGames: [...new Set(games)],
  };
}

function textOrNull(value: unknown): string | null {
  return typeof value === 'string' || typeof value === 'number' ? String(value) || null : null;
}
