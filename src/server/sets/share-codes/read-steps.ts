import { normMultTargets } from '../../../rules/matching/trigger-match.ts';
import { STEP_MAX_INTERVAL_MS, STEP_MAX_REPEAT } from '../../../rules/steps.ts';
import { cutText, textOf } from '../../../rules/text.ts';
import { asList, clamp, isKeyOf, isRecord } from '../../../rules/values.ts';

/** The steps of a code's rule, each value bounded. A step that its device doesn't know is left out. */

export type Fields = Readonly<Record<string, unknown>>;
type ReadStep = (step: Fields) => Fields | null;

/** Other devices get no steps: the streamer has to fill such a rule anew. */
const STEPS: Readonly<Record<string, Readonly<Record<string, ReadStep>>>> = {
  minecraft: {
    command: (step) => ({ type: 'command', command: textIn(step.command, 1000), ...repeats(step) }),
    wait: ({ sec }) => ({ type: 'wait', sec: clamp(numberIn(sec) ?? 1, 0.1, 3600) }),
    goal: counter,
    win: counter,
    roulette: ({ tagIndex, seconds }) => ({
      type: 'roulette',
      tagIndex: Number.isFinite(tagIndex) ? Math.floor(Number(tagIndex)) : null,
      seconds: wholeNumber(seconds, 15, 5, 30),
    }),
    multiplier: ({ factor, seconds, targets }) => ({
      type: 'multiplier',
      factor: wholeNumber(factor, 2, 1, 10),
      seconds: wholeNumber(seconds, 30, 1, 600),
      targets: normMultTargets(targets),
    }),
  },
  // The device and the scene are the sender's own: the streamer picks them again.
  switchbot: {
    command: (step) => ({
      type: 'command',
      deviceId: '',
      deviceType: textIn(step.deviceType, 100),
      command: textIn(step.command, 100),
      parameter: textIn(step.parameter, 200) || null,
      ...repeats(step),
    }),
    scene: ({ sceneName }) => ({ type: 'scene', sceneId: '', sceneName: textIn(sceneName, 200) }),
    wait: ({ sec }) => ({ type: 'wait', sec: wholeNumber(numberIn(sec), 1, 1, 600) }),
  },
  roblox: {
    roblox: (step) => {
      const { pick } = step;
      const isPick = typeof pick === 'string' && /^[A-Za-z\d+-]{1,40}$/.test(pick);
      return isPick ? keepImportedStepRepeat(step, { type: 'roblox', pick }) : null;
    },
  },
  pavlok: {
    pavlok: (step) => {
      const { stimulus } = step;
      const value = numberIn(step.value) ?? 0;
      const isKnown = stimulus === 'zap' || stimulus === 'beep' || stimulus === 'vibe';
      if (!isKnown || !Number.isInteger(value) || value < 1 || value > 100) return null;
      return keepImportedStepRepeat(step, { type: 'pavlok', stimulus, value }, 20);
    },
    wait: ({ sec }) => ({ type: 'wait', sec: clamp(numberIn(sec) ?? 1, 0.1, 3600) }),
  },
};

/** Undefined for a device whose steps don't travel. */
export function readSteps(device: string, steps: unknown): Fields[] | undefined {
  if (!isKeyOf(STEPS, device)) return undefined;
  const kinds = STEPS[device] ?? {};
  return asList(steps)
    .map((step) => (isRecord(step) && isKeyOf(kinds, step.type) ? kinds[step.type]?.(step) : null))
    .filter(isRecord);
}

/** Adds how often a step runs by itself. Here a text of digits counts too. */
function keepImportedStepRepeat(source: Fields, step: Fields, maxRepeat = STEP_MAX_REPEAT): Fields {
  const repeat = Number.parseInt(textOf(source.repeat), 10);
  const interval = Math.round(numberIn(source.stepIntervalMs) ?? 0);
  return {
    ...step,
    ...(repeat > 1 && { repeat: Math.min(repeat, maxRepeat) }),
    ...(interval > 0 && { stepIntervalMs: Math.min(interval, STEP_MAX_INTERVAL_MS) }),
  };
}

function repeats({ repeat: givenRepeat, stepIntervalMs: givenInterval }: Fields): Fields {
  const repeat = wholeNumber(givenRepeat, 1, 1, STEP_MAX_REPEAT);
  const stepIntervalMs = wholeNumber(givenInterval, 0, 0, STEP_MAX_INTERVAL_MS);
  return { ...(repeat > 1 && { repeat }), ...(stepIntervalMs > 0 && { stepIntervalMs }) };
}

function counter({ type, mode, value, delta }: Fields): Fields {
  const bounded = (number: unknown) => wholeNumber(number, 0, -100_000, 100_000);
  return mode === 'set' ? { type, mode, value: bounded(value) } : { type, delta: bounded(delta) };
}

/** A text in place of a number is none. */
export function wholeNumber(value: unknown, fallback: number, min: number, max: number): number {
  return typeof value === 'number' ? Math.round(clamp(value, min, max)) : fallback;
}

/** Also a number that the editor has stored as text. */
function numberIn(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && !Number.isNaN(number) ? number : null;
}

/** Empty for what is no text. */
export function textIn(value: unknown, max: number): string {
  return typeof value === 'string' ? cutText(value, max) : '';
}
