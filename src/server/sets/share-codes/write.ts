import { normMultTargets } from '../../../rules/matching/trigger-match.ts';
import type {
  Action,
  ActionSetHead,
  Flag,
  OverlayProfile,
  RouletteWithGifts,
  Step,
  Steps,
} from '../../../rules/records.ts';
import { deviceOf, stepIntervalMs, stepRepeat } from '../../../rules/steps.ts';
import { cutText, textOf } from '../../../rules/text.ts';
import { isKeyOf, isRecord, numberOr } from '../../../rules/values.ts';
import { isTriggerType, isWebAddress, SHARE_CODE_DEVICES } from './read.ts';
import type { Fields } from './read-steps.ts';
import { packDocument } from './text.ts';

/** A set with everything that a code tells of it. */
export interface SharedSet {
  set: ActionSetHead;
  serverSpec: unknown;
  actions: readonly Action[];
  flags: readonly Flag[];
  roulettes: readonly RouletteWithGifts[];
  /** In the order of their slots. */
  overlays: readonly OverlayProfile[];
  /** May name an overlay that is gone. */
  activeOverlayId: number | null;
}

export interface ShareCode {
  code: string;
  /** Pictures that lie in the database itself don't travel. */
  excludedImages: number;
  actionCount: number;
}

/**
 * What is left at its default isn't written, so that a set without newer features gives the same code as ever. Old
 * records hold values that `parseShareCode` refuses: they are written as what they mean.
 */
export function writeShareCode(shared: SharedSet): ShareCode {
  const { actions } = shared;
  const flags = new Map(shared.flags.map((flag) => [flag.id, flag]));
  const roulettes = new Map(shared.roulettes.map(({ id }, index) => [String(id), index]));
  return {
    code: packDocument({
      v: 2,
      set: writeSet(shared),
      actions: actions.map((action) => writeAction(action, flags.get(action.flagId ?? 0), roulettes)),
    }),
    excludedImages: actions.filter(({ actionImage }) => actionImage?.startsWith('data:')).length,
    actionCount: actions.length,
  };
}

function writeSet({ set, serverSpec, roulettes, overlays, activeOverlayId }: SharedSet): Fields {
  const { categoryId, templateId, categoryName, templateName, categoryIconUrl, sourceTemplateId } = set;
  const active = activeOverlayId === null ? overlays[0] : overlays.find(({ id }) => id === activeOverlayId);
  return {
    name: set.name.trim() ? set.name : '新しいセット',
    categoryRef: categoryId || templateId ? { categoryId, templateId } : null,
    ...(categoryName && { categoryName }),
    ...(templateName && { templateName }),
    ...(categoryIconUrl && { categoryIconUrl }),
    ...(serverSpec ? { serverSpec } : {}),
    ...(sourceTemplateId && { pluginRef: { templateId: sourceTemplateId } }),
    ...(active && { smartbarItems: active.settings.smartbarItems }),
    ...(overlays.length > 0 && {
      overlays: overlays.map(({ name, settings }) => {
        const { bgUrl } = settings;
        return { name, settings: { ...settings, bgUrl: isWebAddress(bgUrl) ? bgUrl : null } };
      }),
      activeOverlayIndex: active ? overlays.indexOf(active) : 0,
    }),
    ...(roulettes.length > 0 && {
      roulettes: roulettes.map(({ name, color, gifts, mode, display, items }) => ({
        name,
        color,
        gifts,
        ...(mode === 'items' && { mode, display, items }),
      })),
    }),
  };
}

function writeAction(action: Action, flag: Flag | undefined, roulettes: ReadonlyMap<string, number>): Fields {
  const { triggerType, audio, actionImage, steps } = action;
  // Rules for devices that nobody knows any more do nothing, and shall do nothing there.
  const device = SHARE_CODE_DEVICES.includes(deviceOf(action)) ? deviceOf(action) : 'mix';
  return {
    name: action.name,
    // A retired trigger never fires by itself; neither does this one.
    triggerType: isTriggerType(triggerType) ? triggerType : 'custom',
    triggerData: action.triggerData,
    actionType: 'rcon',
    device,
    description: cutText(action.description, 500),
    repeatCount: action.repeatCount || 1,
    intervalMs: action.intervalMs,
    delayMs: action.delayMs,
    commands: action.commands,
    audio: isWebAddress(audio?.url)
      ? { url: audio.url, name: audio.name, volume: audio.volume, kind: audio.kind }
      : null,
    showName: action.showName,
    showFirework: action.showFirework,
    ...(!action.enabled && { enabled: false }),
    ...(flag && { flagName: flag.name, flagColor: flag.color }),
    ...(device === 'switchbot' && { steps: recordsOf(steps).map(switchbotStep) }),
    ...(device === 'minecraft' && steps && { steps: recordsOf(steps).map((step) => minecraftStep(step, roulettes)) }),
    ...(actionImage && !actionImage.startsWith('data:') && { imageRef: actionImage }),
  };
}

type WriteStep = (step: Step, roulettes: ReadonlyMap<string, number>) => Fields;

/** Everything else is written as a command. The editor stores numbers as texts, too. */
const MINECRAFT_STEPS: Readonly<Record<string, WriteStep>> = {
  wait: writeWait,
  goal: writeCounter,
  win: writeCounter,
  roulette: ({ rouletteTagId, seconds }, roulettes) => ({
    type: 'roulette',
    tagIndex: roulettes.get(textOf(rouletteTagId)) ?? null,
    seconds: rounded(seconds) || 15,
  }),
  multiplier: ({ factor, seconds, targets }) => ({
    type: 'multiplier',
    factor: rounded(factor) || 2,
    seconds: rounded(seconds) || 30,
    targets: normMultTargets(targets),
  }),
};

function minecraftStep(step: Step, roulettes: ReadonlyMap<string, number>): Fields {
  const { type, command } = step;
  const write = isKeyOf(MINECRAFT_STEPS, type) ? MINECRAFT_STEPS[type] : undefined;
  return write?.(step, roulettes) ?? { type: 'command', command: textOf(command ?? ''), ...writeRepeats(step) };
}

function switchbotStep(step: Step): Fields {
  const { type, sceneName, deviceType, command, parameter } = step;
  if (type === 'wait') return writeWait(step);
  if (type === 'scene') return { type, sceneName: textOf(sceneName ?? '') };
  return {
    type: 'command',
    deviceType: textOf(deviceType ?? ''),
    command: textOf(command ?? ''),
    parameter: parameter == null || parameter === '' ? null : textOf(parameter),
    ...writeRepeats(step),
  };
}

function writeWait({ sec }: Step): Fields {
  return { type: 'wait', sec: numberOr(sec, 0) };
}

function writeCounter({ type, mode, value, delta }: Step): Fields {
  return mode === 'set' ? { type, mode, value: rounded(value) } : { type, delta: rounded(delta) };
}

function writeRepeats(step: Step): Fields {
  const [repeat, interval] = [stepRepeat(step), stepIntervalMs(step)];
  return { ...(repeat > 1 && { repeat }), ...(interval > 0 && { stepIntervalMs: interval }) };
}

function rounded(value: unknown): number {
  return Math.round(numberOr(value, 0));
}

function recordsOf(steps: Steps | undefined): Step[] {
  return (steps ?? []).filter(isRecord);
}
