import { expect, test } from 'vitest';
import type { Steps } from './records.ts';
import {
  deviceOfSteps,
  gameDeviceSteps,
  needsOrder,
  pavlokDeviceSteps,
  reachesMinecraft,
  stepIntervalMs,
  stepRepeat,
} from './steps.ts';

test('a step repeats itself within limits, whether its numbers are stored as numbers or as text', () => {
  const repeats = [undefined, 0, 'x', '3', 2.6, 20_000, -4].map((repeat) => stepRepeat({ repeat }));
  expect(repeats).toEqual([1, 1, 1, 3, 3, 10_000, 1]);
  const pauses = [undefined, 'x', '250.4', -1, 1e9].map((ms) => stepIntervalMs({ stepIntervalMs: ms }));
  expect(pauses).toEqual([0, 0, 250, 0, 600_000]);
});

test('only steps that wait, count, spin or repeat need an order', () => {
  const cases: [Steps | undefined, boolean][] = [
    [undefined, false],
    [[null, { type: 'command', command: 'a' }, { type: 'command', command: 'b' }], false],
    [[{ type: 'command', command: 'a', repeat: '2' }], true],
    [[{ type: 'command' }, { type: 'goal' }], true],
  ];
  for (const [steps, ordered] of cases) expect(needsOrder(steps)).toBe(ordered);
});

test('a device runs only its own steps', () => {
  const steps = [null, { type: 'command' }, { type: 'game' }, { type: 'wait' }, { type: 'pavlok' }, 7];
  expect(gameDeviceSteps(steps)).toEqual([{ type: 'game' }, { type: 'wait' }]);
  expect(pavlokDeviceSteps(steps)).toEqual([{ type: 'wait' }, { type: 'pavlok' }]);
  expect(gameDeviceSteps('steps')).toEqual([]);
});

test.each([
  ['minecraft', [], true],
  ['default', [], true],
  ['mix', [{ type: 'command' }], true],
  ['mix', [{ type: 'wait' }, { type: 'command', target: 'switchbot' }], false],
  ['game', [{ type: 'command' }], false],
])('a rule for "%s" with %j reaches Minecraft: %s', (device, steps, reaches) => {
  expect(reachesMinecraft({ device, steps })).toBe(reaches);
});

test.each<[Steps, string]>([
  [[], 'minecraft'],
  [[{ type: 'command', target: 'default' }, { type: 'goal', target: 'x' }, { type: 'wait' }], 'minecraft'],
  [[{ type: 'game' }, { type: 'wait' }], 'game'],
  [[{ type: 'game' }, { type: 'goal' }], 'mix'],
  [[{ type: 'roblox' }], 'roblox'],
  [[null, { type: 'roblox' }, { type: 'wait' }], 'mix'],
  [[{ type: 'wait', target: 'switchbot' }, { type: 'wait' }], 'switchbot'],
  [[{ type: 'pavlok' }, { type: 'pavlok' }], 'pavlok'],
  // No device has their name: "mix" runs them.
  [[{ type: 'wheel', target: 'wheel' }], 'mix'],
  [[{ type: 'captcha', target: 'captcha' }, { type: 'wait' }], 'mix'],
])('a rule with the steps %j runs on "%s"', (steps, device) => {
  expect(deviceOfSteps(steps)).toBe(device);
});
