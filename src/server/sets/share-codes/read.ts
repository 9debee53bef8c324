import { type ServerSpec, sanitizeServerSpec } from '../../../rules/devices/server-spec.ts';
import { rouletteDisplayOf, rouletteModeOf, TRIGGER_TYPES } from '../../../rules/matching/trigger-match.ts';
import type { ActionSound, RouletteDisplay, RouletteMode, TriggerSettings } from '../../../rules/records.ts';
import { isWithoutSteps } from '../../../rules/steps.ts';
import { cutText } from '../../../rules/text.ts';
import { asList, colorOr, isRecord, numberOr } from '../../../rules/values.ts';
import { httpError } from '../../lib/http-error.ts';
import { type Fields, readSteps, textIn, wholeNumber } from './read-steps.ts';
import { readDocument } from './text.ts';

/** A set from a share code. Every value is bounded, and nothing in it names an id of the sender's database. */
export interface ParsedSet {
  name: string;
  categoryRef: Fields | null;
  serverSpec: ServerSpec | null;
  /** The member site's template that the set came from: its world and plugins can be fetched there. */
  sourceTemplateId: number | null;
  categoryName: string | null;
  templateName: string | null;
  categoryIconUrl: string | null;
  smartbarItems: string[] | null;
  overlays: { name: string; settings: Fields }[] | null;
  activeOverlayIndex: number;
  roulettes: ParsedRoulette[] | null;
  actions: ParsedAction[];
  /** Pictures are never dropped here. The member site's answer to an import has the same field. */
  droppedImages: 0;
  /** Rules whose steps don't travel: the streamer has to fill them anew. */
  droppedActions: number;
}

export interface ParsedRoulette {
  name: string;
  color: string;
  gifts: string[];
  mode: RouletteMode;
  display: RouletteDisplay;
  /** As they came: storing them cleans them. */
  items: readonly unknown[];
}

export interface ParsedAction {
  name: string;
  triggerType: string;
  triggerData: TriggerSettings;
  device: string;
  description: string;
  actionImage: string | null;
  repeatCount: number;
  intervalMs: number;
  delayMs: number;
  commands: string[];
  audio: ActionSound | null;
  showName: boolean;
  showFirework: boolean;
  enabled: boolean;
  flagName?: string;
  flagColor?: string;
  /** A roulette step names the position of its roulette in the code. */
  steps?: Fields[];
}

export const SHARE_CODE_DEVICES: readonly unknown[] = ['minecraft', 'switchbot', 'roblox', 'game', 'pavlok', 'mix'];

const MOST_OVERLAYS = 5;

/** Fails with a message for the streamer. Small oddities are put right; a rule that can't be read refuses the code. */
export function parseShareCode(pasted: unknown): ParsedSet {
  const { set, actions } = readDocument(pasted);
  const parsedSet = readSet(set);
  if (!Array.isArray(actions)) throw httpError(400, 'アクションデータが不正です');
  const rules = actions.map((action, index) => {
    const parsed = readAction(action);
    if (!parsed) throw httpError(400, `${index + 1}個目のアクションのデータが不正です`);
    return parsed;
  });
  return {
    ...parsedSet,
    actions: rules,
    droppedImages: 0,
    droppedActions: rules.filter((rule) => rule.device !== 'minecraft' && isWithoutSteps(rule)).length,
  };
}

function readSet(set: unknown): Omit<ParsedSet, 'actions' | 'droppedImages' | 'droppedActions'> {
  const { name, categoryRef = null, ...rest } = isRecord(set) ? set : {};
  const isNamed = typeof name === 'string' && name.trim() !== '';
  if (!isNamed || (categoryRef !== null && !isRecord(categoryRef))) throw httpError(400, 'セット情報が不正です');

  const { smartbarItems, overlays, activeOverlayIndex, roulettes } = rest;
  return {
    name: cutText(name.trim(), 60),
    categoryRef,
    categoryName: typeof rest.categoryName === 'string' ? rest.categoryName : null,
    templateName: typeof rest.templateName === 'string' ? rest.templateName : null,
    categoryIconUrl: typeof rest.categoryIconUrl === 'string' ? rest.categoryIconUrl || null : null,
    smartbarItems: Array.isArray(smartbarItems) ? smartbarItems.filter(isText).slice(0, 20) : null,
    serverSpec: sanitizeServerSpec(rest.serverSpec),
    sourceTemplateId: templateIdIn(rest.pluginRef),
    overlays:
      recordsIn(overlays, (slot) => ({
        name: textIn(slot.name, 60),
        settings: isRecord(slot.settings) ? slot.settings : {},
      }))?.slice(0, MOST_OVERLAYS) ?? null,
    activeOverlayIndex: Number.isFinite(activeOverlayIndex) ? Math.max(0, Math.floor(Number(activeOverlayIndex))) : 0,
    roulettes: recordsIn(roulettes, readRoulette),
  };
}

function readRoulette({ name, color, gifts, mode, display, items }: Fields): ParsedRoulette {
  return {
    name: isFilled(name) ? cutText(name, 60) : 'ルーレット',
    color: colorOr(color, '#e74c3c'),
    gifts: asList(gifts)
      .filter(isFilled)
      .map((gift) => cutText(gift.trim(), 200)),
    mode: rouletteModeOf(mode),
    display: rouletteDisplayOf(display),
    items: asList(items),
  };
}

/** Null for a rule that can't be read. */
function readAction(action: unknown): ParsedAction | null {
  if (!isRecord(action)) return null;
  const { triggerType, triggerData, commands, flagName, enabled } = action;
  const device = action.device ?? 'minecraft';
  if (!isTriggerType(triggerType) || !isRecord(triggerData)) return null;
  if (!Array.isArray(commands) || !commands.every(isText)) return null;
  if (!isText(device) || !SHARE_CODE_DEVICES.includes(device)) return null;

  return {
    name: textIn(action.name, 100),
    triggerType,
    triggerData,
    device,
    description: textIn(action.description, 500),
    actionImage: textIn(action.imageRef, 200) || null,
    repeatCount: wholeNumber(action.repeatCount, 1, 1, 100),
    intervalMs: wholeNumber(action.intervalMs, 0, 0, 600_000),
    delayMs: wholeNumber(action.delayMs, 0, 0, 600_000),
    audio: readSound(action.audio),
    showName: action.showName !== false,
    showFirework: action.showFirework !== false,
    // The member site writes 0.
    enabled: enabled !== false && enabled !== 0 && enabled !== '0',
    ...(isFilled(flagName) && {
      flagName: cutText(flagName.trim(), 60),
      flagColor: colorOr(action.flagColor, '#c0392b'),
    }),
    ...readBody(device, commands, action.steps),
  };
}

function readBody(device: string, listed: readonly string[], given: unknown): Pick<ParsedAction, 'commands' | 'steps'> {
  const commands = listed.map((command) => cutText(command, 1000));
  // A Minecraft rule from before there were steps has only its commands.
  const steps = device === 'minecraft' && !Array.isArray(given) ? undefined : readSteps(device, given);
  if (!steps) return { commands };
  if (device === 'switchbot') return { commands, steps };
  return { commands: steps.filter(({ type }) => type === 'command').map(({ command }) => String(command)), steps };
}

/** Only one with a web address: a file of the sender's can't be played here. */
function readSound(sound: unknown): ActionSound | null {
  if (!isRecord(sound) || !isWebAddress(sound.url)) return null;
  const { url, name, volume, kind } = sound;
  return {
    url: cutText(url, 500),
    file: null,
    name: textIn(name, 100),
    volume: wholeNumber(volume, 100, 0, 100),
    kind: kind === 'myinstants' || kind === 'library' ? kind : 'local',
  };
}

function templateIdIn(pluginRef: unknown): number | null {
  const id = isRecord(pluginRef) ? numberOr(pluginRef.templateId, 0) : 0;
  return Number.isSafeInteger(id) && id > 0 ? id : null;
}

/** Null when there is none. */
function recordsIn<Result>(list: unknown, read: (record: Fields) => Result): Result[] | null {
  const records = asList(list).filter(isRecord);
  return records.length > 0 ? records.map(read) : null;
}

export function isWebAddress(value: unknown): value is string {
  return typeof value === 'string' && /^https?:\/\//i.test(value);
}

export function isTriggerType(value: unknown): value is (typeof TRIGGER_TYPES)[number] {
  return TRIGGER_TYPES.some((type) => type === value);
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}

/** A text with more than blanks. */
function isFilled(value: unknown): value is string {
  return isText(value) && value.trim() !== '';
}
