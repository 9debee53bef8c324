import type { SwitchbotCommand, SwitchbotKind } from '../../../rules/devices/device-records.ts';

const plain = (command: string, label: string): SwitchbotCommand => ({ command, label, param: null });
const withNumber = (command: string, label: string, min: number, max: number): SwitchbotCommand => ({
  command,
  label,
  param: { type: 'int', min, max, placeholder: `${min}〜${max}` },
});
const withText = (command: string, label: string, example: string): SwitchbotCommand => ({
  command,
  label,
  param: { type: 'text', placeholder: `例: ${example}` },
});

const SWITCH = [plain('turnOn', 'オン'), plain('turnOff', 'オフ')];
const TOGGLE = [...SWITCH, plain('toggle', '切り替え')];
const BRIGHTNESS = withNumber('setBrightness', '明るさ', 1, 100);
const COLOR = withText('setColor', '色', '255:120:0');
const WARMTH = withNumber('setColorTemperature', '色温度', 2700, 6500);

function entry(key: string, commands: readonly SwitchbotCommand[], match = [key]): SwitchbotKind {
  return { key, label: key, match, commands };
}

export const CATALOG: readonly SwitchbotKind[] = [
  entry('Bot', [plain('press', '押す'), ...SWITCH]),
  entry('Color Bulb', [...TOGGLE, BRIGHTNESS, COLOR, WARMTH]),
  entry('LED Strip Light 3', [...TOGGLE, BRIGHTNESS, COLOR, WARMTH], ['LED Strip Light 3', 'Strip Light 3']),
  entry('Strip Light', [...TOGGLE, BRIGHTNESS, COLOR]),
  entry('Ceiling Light', [...TOGGLE, BRIGHTNESS, WARMTH]),
  entry('Plug Mini', TOGGLE),
  entry('Plug', SWITCH),
  entry('Curtain', [...SWITCH, plain('pause', '止める'), withText('setPosition', '位置', '0,ff,80')]),
  entry('Blind Tilt', [
    plain('fullyOpen', '全開'),
    plain('closeUp', '上向きに閉じる'),
    plain('closeDown', '下向きに閉じる'),
    withText('setPosition', '角度', 'up;60'),
  ]),
  entry('Roller Shade', [withNumber('setPosition', '位置', 0, 100)]),
  entry('Garage Door Opener', SWITCH),
  entry('Lock', [plain('lock', '施錠'), plain('unlock', '解錠')]),
  entry(
    'Robot Vacuum',
    [plain('start', '掃除を始める'), plain('stop', '止める'), plain('dock', '充電台へ戻る')],
    ['Vacuum'],
  ),
  { key: '_generic', label: 'その他（汎用）', match: [], commands: [], freeform: true },
];
