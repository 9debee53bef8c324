/** What can be set in the plugin, in its commands and in its words. */
import type { SandpourSettings } from '../../../rules/devices/game-server.ts';
import { textOf } from '../../../rules/text.ts';

/** The plugin's light variant and the plugin. A world has one of them at most, and the other's commands do no harm. */
const PREFIXES = ['litesandpour', 'sandpour'];
const QUESTIONS = ['rapid', 'reach', 'placemode'];
const PLACE_MODES = ['normal', 'fall', 'snap', 'fill'];

export type SettingValue = boolean | string | number;

interface Setting {
  /** The value that a page has sent or the database has kept; null when it is none. */
  take(value: unknown): SettingValue | null;
  /** Why a value was none. */
  refusal: string;
  command(value: SettingValue): string;
  /** How the streamer reads it. */
  told(value: SettingValue): string;
}

export const SETTINGS: ReadonlyMap<string, Setting> = new Map([
  ['rapid', onOff('rapid')],
  ['reach', onOff('reach')],
  [
    'placemode',
    {
      take(value) {
        const mode = textOf(value).toLowerCase();
        return PLACE_MODES.includes(mode) ? mode : null;
      },
      refusal: '不正な設置モードです',
      command: (mode) => `placemode ${mode}`,
      told: (mode) => `placemode=${mode}`,
    },
  ],
  [
    'rapidspeed',
    {
      take: takeSpeed,
      refusal: '連打の速さは 1〜10 か max です',
      command: (speed) => `rapid ${speed}`,
      told: (speed) => `連打の速さ=${speed === 'max' ? 'MAX' : speed}`,
    },
  ],
]);

function onOff(key: string): Setting {
  return {
    take: Boolean,
    refusal: '',
    command: (on) => `${key} ${on ? 'on' : 'off'}`,
    told: (on) => `${key}=${on ? 'ON' : 'OFF'}`,
  };
}

function takeSpeed(value: unknown): SandpourSettings['rapidspeed'] {
  const text = textOf(value).trim().toLowerCase();
  if (text === 'max') return text;
  const speed = /^\d+$/.test(text) ? Number(text) : 0;
  return speed >= 1 && speed <= 10 ? speed : null;
}

/** Gives the frame its first size again and clears nothing. These are the two plugins' short commands. */
export const RESET_COMMANDS = ['spo reset size', 'lsp reset size'];

/** None for a value that can't be set. */
export function writeCommands(key: string, value: unknown): string[] {
  const setting = SETTINGS.get(key);
  const taken = setting?.take(value) ?? null;
  return setting && taken !== null ? PREFIXES.map((prefix) => `${prefix} ${setting.command(taken)}`) : [];
}

export const READ_COMMANDS = PREFIXES.flatMap((prefix) => QUESTIONS.map((question) => `${prefix} ${question}`));

/** The settings out of the replies to `READ_COMMANDS`; null when neither plugin has answered. */
export function parseReplies(replies: readonly string[]): { prefix: string; settings: SandpourSettings } | null {
  for (const [i, prefix] of PREFIXES.entries()) {
    const [rapidReply = '', reachReply = '', modeReply = ''] = replies.slice(i * QUESTIONS.length);
    const rapid = parseOnOff(rapidReply);
    const reach = parseOnOff(reachReply);
    const placemode = /: *(normal|fall|snap|fill)\b/i.exec(modeReply)?.[1]?.toLowerCase() ?? null;
    if (rapid === null && reach === null && placemode === null) continue;
    const speed = /\bspeed +(?:(max)\b|x(\d+))/i.exec(rapidReply);
    const rapidspeed = takeSpeed(speed?.[1] ?? speed?.[2]);
    return { prefix, settings: { rapid, reach, placemode, rapidspeed } };
  }
  return null;
}

/** The reserved changes as the streamer reads them. */
export function summaryOf(reserved: Readonly<Record<string, unknown>>): string {
  const told = Object.entries(reserved).map(([key, value]) => {
    if (key === 'reset') return '枠を初期化';
    const setting = SETTINGS.get(key);
    const taken = setting?.take(value) ?? null;
    return setting && taken !== null ? setting.told(taken) : '';
  });
  return told.filter(Boolean).join(' ');
}

function parseOnOff(reply: string): boolean | null {
  const state = /: *(on|off)\b/i.exec(reply)?.[1];
  return state ? state.toLowerCase() === 'on' : null;
}
