/** The plugin with which viewers fill the streamer's frame, as far as it can be set. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';

const FOLDER = 'plugins/Sandpour';
const FILE = `${FOLDER}/config.json`;
const DEFAULTS = { rapid: true, speed: '2', reach: false, placemode: 'normal' };

const PLACE_MODES: Record<string, string> = {
  normal: 'as usual',
  fall: 'drops from above',
  snap: 'falls into place',
  fill: 'fills the column',
};

/** For "sandpour rapid on" and the like. Without a last word it only tells. */
export function answerSandpour(command: string): string {
  const [, setting = '', wanted] = command.split(' ');
  const config: typeof DEFAULTS = existsSync(FILE) ? JSON.parse(readFileSync(FILE, 'utf8')) : DEFAULTS;
  if (wanted) {
    const isSwitch = wanted === 'on' || wanted === 'off';
    const key = setting === 'rapid' && !isSwitch ? 'speed' : setting;
    mkdirSync(FOLDER, { recursive: true });
    writeFileSync(FILE, JSON.stringify(Object.assign(config, { [key]: isSwitch ? wanted === 'on' : wanted })));
  }
  const { rapid, speed, reach, placemode } = config;
  const speedText = speed === 'max' ? 'MAX (fill whole column)' : `x${speed} (${Number(speed) * 20} blocks/s)`;
  if (setting === 'rapid') return `rapid (fast placement): ${onOff(rapid)}, speed ${speedText}`;
  if (setting === 'reach') return `reach: ${onOff(reach)}`;
  if (setting === 'placemode') return `place mode: ${placemode} (${PLACE_MODES[placemode]})`;
  return 'Usage: /sandpour <rapid|reach|placemode> [value]';
}

function onOff(isOn: boolean): string {
  return isOn ? 'ON' : 'OFF';
}
