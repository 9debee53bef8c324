import { normMultTargets } from '../../../../rules/matching/trigger-match.ts';
import type { Step } from '../../../../rules/records.ts';
import { stepIntervalMs, stepRepeat } from '../../../../rules/steps.ts';
import { textOf } from '../../../../rules/text.ts';
import { clamp, isKeyOf, isRecord, numberOr } from '../../../../rules/values.ts';
import type { StepsBody } from './device-form.ts';

/** Each kind of step as it is saved. Null: it would do nothing. Fields that this page doesn't know stay. */
const SAVED: Readonly<Record<string, (step: Step) => Step | null>> = {
  command(step) {
    const command = textOf(step.command ?? '').trim();
    return command ? repeated({ ...step, command }) : null;
  },
  wait: (step) => ({ ...step, sec: clamp(numberOr(step.sec, 1), 0.1, 3600) }),
  goal: counter,
  win: counter,
  roulette: (step) => ({
    ...step,
    rouletteTagId: whole(step.rouletteTagId, 0) || null,
    seconds: clamp(whole(step.seconds, 15), 5, 30),
  }),
  multiplier: (step) => ({
    ...step,
    factor: clamp(whole(step.factor, 2), 1, 10),
    seconds: clamp(whole(step.seconds, 30), 1, 600),
    targets: isRecord(step.targets) ? step.targets : normMultTargets(null),
  }),
};

/** Once, and without a pause, goes without saying. */
export function repeated({ repeat, stepIntervalMs: pause, ...step }: Step): Step {
  const [count, pauseMs] = [stepRepeat({ repeat }), stepIntervalMs({ stepIntervalMs: pause })];
  return { ...step, ...(count > 1 && { repeat: count }), ...(pauseMs > 0 && { stepIntervalMs: pauseMs }) };
}

/** One that sets its counter has no change to add. */
function counter(step: Step): Step | null {
  if (step.mode === 'set') return step;
  const delta = whole(step.delta, 0);
  return delta === 0 ? null : { ...step, delta };
}

export function whole(value: unknown, otherwise: number): number {
  return Math.trunc(numberOr(value, otherwise));
}

export function minecraftStep(step: Step): Step | null {
  return isKeyOf(SAVED, step.type) ? (SAVED[step.type]?.(step) ?? null) : step;
}

/** Commands alone are stored as ever, without steps. */
export function minecraftBody(steps: readonly Step[]): StepsBody {
  const saved = steps.flatMap<Step>((step) => minecraftStep(step) ?? []);
  const commands = saved.filter(({ type }) => type === 'command').map(({ command }) => textOf(command ?? ''));
  const isPlain = saved.every(({ type, command, ...rest }) => type === 'command' && Object.keys(rest).length === 0);
  return { steps: isPlain ? undefined : saved, commands };
}

/** Only waits, or nothing at all. */
export function isIdle({ steps, commands }: StepsBody): boolean {
  return commands?.length === 0 && (steps ?? []).every(({ type }) => type === 'wait');
}

/** "×3 · 2秒 · 計6秒" */
export function repeatText(count: number, seconds: number): string {
  const pause = seconds > 0 ? ` · ${seconds}秒 · 計${durationText(count * seconds)}` : '';
  return `×${count}${pause}`;
}

/** The two largest units. */
export function durationText(seconds: number): string {
  if (seconds < 60) return `${Number(seconds.toFixed(2))}秒`;
  const rounded = Math.round(seconds);
  const [unit, name, part, partName] = rounded < 3600 ? [60, '分', 1, '秒'] : [3600, '時間', 60, '分'];
  const rest = Math.floor((rounded % unit) / part);
  return `${Math.floor(rounded / unit)}${name}${rest > 0 ? `${rest}${partName}` : ''}`;
}
