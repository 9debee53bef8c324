import type {
  GameDeclaration,
  GameEffect,
  GameTrigger,
  StoredRule,
} from '../../../../../rules/editor/browser-games.ts';
import type { SendGameParam } from '../../../../../rules/editor/games.ts';
import type { PickerGift } from '../../../../../rules/editor/rules.ts';
import { clamp, numberOr } from '../../../../../rules/values.ts';
import { sidesOf } from '../../../sets/game-settings/index.ts';
import { parseNumber } from '../../../ui/index.ts';
import { CAUSES, type Cause, isCause } from '../triggers.ts';

/** What viewers can do in this game. */
export function causesOf({ triggers = ['gift'] }: GameDeclaration): readonly Cause[] {
  return triggers.filter(isCause);
}

/** It helps the streamer, if the game has something that does. */
export function newRule(declaration: GameDeclaration): StoredRule {
  const { effects = [] } = declaration;
  const [helping] = sidesOf(declaration);
  const effect = effects.find(({ kind }) => kind === helping?.k) ?? effects[0];
  return { trigger: CAUSES[causesOf(declaration)[0] ?? 'gift'].first, effect: effect?.k ?? '' };
}

/** With all that the game needs to know it, and to show it without a gift list of its own. */
export function giftTrigger({ name, id, giftIds = [], img }: PickerGift): GameTrigger {
  return {
    type: 'gift',
    giftMode: 'specific',
    giftName: name,
    giftId: numberOr(id, null),
    giftIds: giftIds.flatMap((one) => numberOr(one, [])),
    giftImage: img ?? '',
  };
}

type Strength = SendGameParam & { min: number; max: number };

/** How strong an effect can be made. What has no bounds can't be offered. */
export function strengthsOf(effect: GameEffect | undefined): readonly Strength[] {
  return (effect?.params ?? []).filter(
    (param): param is Strength => /^\w+$/.test(param.k) && Number.isFinite(param.min) && Number.isFinite(param.max),
  );
}

type Params = NonNullable<StoredRule['params']>;

/** A rule from elsewhere may ask for more than the game does. */
export function withinBounds(params: Params, effect: GameEffect | undefined): Params {
  const own = strengthsOf(effect).flatMap(({ k, min, max }) => {
    const value = numberOr(params[k], null);
    return value === null ? [] : [[k, clamp(value, min, max)]];
  });
  return { ...params, ...Object.fromEntries(own) };
}

interface Bounds {
  min?: number;
  max?: number;
  /** Without one, any fraction will do. */
  step?: number | undefined;
}

/** Null when nothing is typed. */
export function readNumber(text: string, { min = 0, max = Number.MAX_SAFE_INTEGER, step }: Bounds): number | null {
  const isGiven = step !== undefined && step > 0;
  const number = parseNumber(text, { fractions: !isGiven || !Number.isInteger(step) });
  if (number === null) return null;
  const onStep = isGiven ? min + Math.round((number - min) / step) * step : number;
  return Number(clamp(onStep, min, max).toFixed(6));
}

/** As it is stored: what says nothing is left out. */
export function finished({ label = '', note = '', params, trigger, ...rule }: StoredRule): StoredRule {
  return {
    ...rule,
    trigger: trigger.type === 'coin' ? inOrder(trigger) : trigger,
    ...(label.trim() && { label: label.trim() }),
    ...(note.trim() && { note: note.trim() }),
    ...(params && Object.keys(params).length > 0 && { params }),
  };
}

function inOrder(trigger: GameTrigger & { type: 'coin' }): GameTrigger {
  const { min, max } = trigger;
  return min !== null && max !== null && max < min ? { ...trigger, min: max, max: min } : trigger;
}
