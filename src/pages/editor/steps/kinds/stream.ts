import type { Step } from '../../../../rules/records.ts';
import type { StepKind } from '../step-kind.ts';

/** Steps that act on the stream's own numbers and on its gift list. */

export const goal: StepKind = counter('goal', 'ゴール');
export const win: StepKind = counter('win', 'win');

function counter(type: 'goal' | 'win', name: string): StepKind {
  return { owns: (step) => step.type === type, name: () => name, create: () => ({ type, delta: 1 }) };
}

/** Adding to a counter, or setting it. A step that sets holds nothing that could be added by mistake. */
export function withCounterMode({ type }: Step, mode: 'add' | 'set'): Step {
  return mode === 'set' ? { type, mode, value: 0 } : { type, delta: 1 };
}

export const roulette: StepKind = {
  owns: ({ type }) => type === 'roulette',
  name: () => 'ギフト一覧のルーレット',
  create: () => ({ type: 'roulette', rouletteTagId: null, seconds: 15 }),
};

export const multiplier: StepKind = {
  owns: ({ type }) => type === 'multiplier',
  name: () => '倍率',
  create: () => ({ type: 'multiplier', factor: 2, seconds: 30, targets: MULTIPLIED }),
};

/** What a multiplier counts more often, until the streamer chooses otherwise. */
export const MULTIPLIED = { action: true, coin: false, ranking: false };
