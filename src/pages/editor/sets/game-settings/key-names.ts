import { isKeyOf } from '../../../../rules/values.ts';

/** Keys and mouse buttons as they are stored, by the names on them. */

const NAMES = {
  MouseLeft: 'クリック',
  MouseRight: '右クリック',
  MouseMiddle: 'ホイール押し',
  MouseBack: 'マウスの戻る',
  MouseForward: 'マウスの進む',
  Space: 'スペース',
  Escape: 'Esc',
  ArrowUp: '↑',
  ArrowDown: '↓',
  ArrowLeft: '←',
  ArrowRight: '→',
  ShiftLeft: '左 Shift',
  ShiftRight: '右 Shift',
  ControlLeft: '左 Ctrl',
  ControlRight: '右 Ctrl',
  AltLeft: '左 Alt',
  AltRight: '右 Alt',
  Minus: '−',
  Equal: '＾',
  BracketLeft: '＠',
  BracketRight: '［',
  Backslash: '］',
  Semicolon: '；',
  Quote: '：',
  Comma: '，',
  Period: '．',
  Slash: '／',
  IntlYen: '¥',
  IntlRo: 'ろ',
  Convert: '変換',
  NonConvert: '無変換',
  KanaMode: 'カタカナ',
  Backquote: '半角/全角',
  Lang1: 'かな',
  Lang2: '英数',
} as const;

/** Those of a mouse by their numbers. */
export const MOUSE_BUTTONS = ['MouseLeft', 'MouseMiddle', 'MouseRight', 'MouseBack', 'MouseForward'] as const;

export function keyName(code: string): string {
  const [, plain] = /^(?:Key|Digit)([A-Z\d])$/.exec(code) ?? [];
  if (plain) return plain;
  if (/^Numpad./.test(code)) return code.replace('Numpad', 'テンキー ');
  return isKeyOf(NAMES, code) ? NAMES[code] : code;
}

/** Why a key that was pressed can't be taken. Empty when it can. */
export function whyNot({ code, key }: Pick<KeyboardEvent, 'code' | 'key'>): string {
  if (/^(Meta|OS)/.test(code) || key === 'Meta' || key === 'OS') return 'Windows キーは使えません';
  return code && code !== 'Unidentified' ? '' : 'このキーは使えません';
}
