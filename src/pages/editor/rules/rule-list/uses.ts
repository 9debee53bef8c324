import type { WebAction } from '../../../../rules/editor/rules.ts';
import type { Step } from '../../../../rules/records.ts';
import { textOf } from '../../../../rules/text.ts';
import { isRecord } from '../../../../rules/values.ts';

/** What a rule drives. The column beside the rules shows only what the set needs. */
type Rule = Pick<WebAction, 'device' | 'steps'>;

/** The games on this computer, in order of first use. */
export function actionGames(rule: Rule): string[] {
  return gamesIn(rule, 'game');
}

export function actionWebGames(rule: Rule): string[] {
  return gamesIn(rule, 'webgame');
}

export function actionUsesRoblox(rule: Rule): boolean {
  return rule.device === 'roblox' || stepsOf(rule).some(isForRoblox);
}

/** The egg game of Roblox has a panel of its own. */
export function actionUsesRobloxEgg(rule: Rule): boolean {
  return stepsOf(rule).some((step) => isForRoblox(step) && textOf(step.pick ?? '').startsWith('fendaro-'));
}

export function actionUsesPavlok(rule: Rule): boolean {
  return rule.device === 'pavlok' || stepsOf(rule).some(({ type }) => type === 'pavlok');
}

function gamesIn(rule: Rule, type: 'game' | 'webgame'): string[] {
  const steps = stepsOf(rule).filter((step) => step.type === type && step.game);
  return [...new Set(steps.map(({ game }) => textOf(game)))];
}

function isForRoblox({ type, target }: Step): boolean {
  return target === 'roblox' || type === 'roblox';
}

function stepsOf({ steps = [] }: Rule): Step[] {
  return steps.filter(isRecord);
}
