import type { SendGame } from '../../../../rules/editor-records.ts';
import type { Step } from '../../../../rules/records.ts';
import { STEP_MAX_REPEAT } from '../../../../rules/steps.ts';
import { textOf } from '../../../../rules/text.ts';
import { asRecord } from '../../../../rules/values.ts';
import { sendGameById } from '../../pc-games/index.ts';
import { gameRepeats, webGameRepeats } from '../repeats.ts';
import type { StepKind } from '../step-kind.ts';

const amountMax = ({ game }: Step) => sendGameById(game)?.amountMax ?? STEP_MAX_REPEAT;
const name = ({ game }: Step) => sendGameById(game)?.name || textOf(game || 'ゲーム');

/** A game on this computer. */
export const game: StepKind = { owns: ({ type }) => type === 'game', name, repeats: gameRepeats(amountMax) };

/** A game in the browser. */
export const webgame: StepKind = { owns: ({ type }) => type === 'webgame', name, repeats: webGameRepeats(amountMax) };

export function newGameStep({ id, kind, picks }: SendGame): Step {
  const type = kind === 'web' ? { type: 'webgame', target: 'webgame' } : { type: 'game' };
  return { ...type, game: id, pick: picks?.[0]?.id ?? '', amount: 1 };
}

/** What was set for the former pick says nothing of another one. */
export function withPick({ time, params, ...step }: Step, pick: string): Step {
  return { ...step, pick };
}

/** `null`: as long as the game says. */
export function withTime({ time, ...step }: Step, seconds: number | null): Step {
  return seconds === null ? step : { ...step, time: seconds };
}

/** `null`: as the game says. */
export function withParam({ params, ...step }: Step, key: string, value: number | null): Step {
  const { [key]: _former, ...others } = asRecord(params);
  const all = value === null ? others : { ...others, [key]: value };
  return Object.keys(all).length > 0 ? { ...step, params: all } : step;
}
