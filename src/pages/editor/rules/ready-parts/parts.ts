import type { Step } from '../../../../rules/records.ts';
import { deviceOf } from '../../../../rules/steps.ts';
import { searchable, textOf } from '../../../../rules/text.ts';
import { asList, asRecord, isRecord, numberOr } from '../../../../rules/values.ts';
import { RBX } from '../../devices/roblox/index.ts';
import { kindOf } from '../steps/index.ts';

/** A rule of a ready-made set, to take into one's own. Strangers made it, so each value is read with care. */
export type ReadyPart = Readonly<{
  name: string;
  description: string;
  device: string;
  steps: readonly Step[];
  /** What it does without steps. */
  commands: readonly string[];
  /** A key of the published pictures, a path or an address. Empty: none. */
  image: string;
}>;

export function readPart(raw: unknown): ReadyPart {
  const { name, description, device, steps, commands, actionImage, imageRef } = asRecord(raw);
  return {
    name: textOf(name ?? ''),
    description: textOf(description ?? ''),
    device: deviceOf({ device: textOf(device ?? '') }),
    steps: asList(steps).filter(isRecord),
    commands: asList(commands)
      .map((command) => textOf(command ?? ''))
      .filter(Boolean),
    image: textOf(actionImage || imageRef || ''),
  };
}

/** How many things it does, and the first of them. */
export function partInfo({ steps, commands }: ReadyPart): { count: number; first: string } {
  const ofSteps = steps.filter(({ type, command }) => type === 'command' && command).map(({ command }) => command);
  const [command] = ofSteps.length > 0 ? ofSteps : commands;
  return { count: steps.length || commands.length, first: textOf(command ?? (steps[0] ? wordFor(steps[0]) : '')) };
}

function wordFor(step: Step): string {
  const gimmick = step.type === 'roblox' ? RBX.value.picks.find(({ id }) => id === step.pick) : null;
  return textOf(gimmick?.label || step.pick || step.sceneName || kindOf(step).name(step));
}

/** Those with the text in their name or in what they do. */
export function partsWith(parts: readonly ReadyPart[], search: string): readonly ReadyPart[] {
  const wanted = searchable(search.trim());
  const textIn = (part: ReadyPart) => searchable([part.name, partInfo(part).first, ...part.commands].join(' '));
  return wanted ? parts.filter((part) => textIn(part).includes(wanted)) : parts;
}

/** Its steps for a rule of the streamer's own. */
export function stepsFrom({ device, steps, commands }: ReadyPart): Step[] {
  if (steps.length === 0) return commands.map((command) => ({ type: 'command', command }));
  const target = device === 'minecraft' || device === 'mix' ? {} : { target: device };
  return steps.map((step) => ({ ...ownStep(step), ...target }));
}

/**
 * A roulette is the streamer's own to choose. And where a game listens, and what it is told, is never a stranger's
 * matter: it would be sent to a program of this machine.
 */
function ownStep({ url, body, web, ...step }: Step): Step {
  if (step.type !== 'roulette') return step;
  return { type: 'roulette', rouletteTagId: null, seconds: numberOr(step.seconds, 15) };
}
