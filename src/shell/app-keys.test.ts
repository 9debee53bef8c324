import { expect, test } from 'vitest';
import { appKey } from './app-keys.ts';

test.each([
  ['ctrl r', 'reload'],
  ['ctrl R', 'reload'],
  ['ctrl shift R', null],
  ['ctrl alt r', null],
  ['ctrl meta r', null],
  ['r', null],
  ['ctrl shift +', 'zoomIn'],
  ['ctrl =', 'zoomIn'],
  ['ctrl ;', 'zoomIn'],
  ['ctrl -', 'zoomOut'],
  ['ctrl shift -', null],
  ['ctrl 0', 'zoomReset'],
  ['ctrl w', null],
])('%s does %s', (pressed, action) => {
  const held = pressed.split(' ');
  const key = held.pop() ?? '';
  const [ctrl, alt, meta, shift] = ['ctrl', 'alt', 'meta', 'shift'].map((name) => held.includes(name));
  expect(appKey({ key, ctrl: !!ctrl, alt: !!alt, meta: !!meta, shift: !!shift })).toBe(action);
});
