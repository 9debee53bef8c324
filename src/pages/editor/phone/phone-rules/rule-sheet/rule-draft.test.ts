import { expect, test } from 'vitest';
import type { StoredRule } from '../../../../../rules/editor/browser-games.ts';
import { finished, newRule, readNumber, strengthsOf } from './rule-draft.ts';

const STEPS_OF_5 = { min: 0, max: 12, step: 5 };

test.each([
  // What one gift costs.
  ['1,000', { step: 1 }, 1000],
  ['２００', { step: 1 }, 200],
  ['', { step: 1 }, null],
  ['0', { min: 1, step: 1 }, 1],
  // How strong an effect is.
  ['7.5', STEPS_OF_5, 10],
  ['12.4', STEPS_OF_5, 10],
  ['14', STEPS_OF_5, 12],
  ['0.3', { min: 0, max: 1, step: 0.1 }, 0.3],
  ['2,5', { min: 1, max: 10 }, 2.5],
])('"%s" typed where %j is possible', (text, bounds, number) => {
  expect(readNumber(text, bounds)).toBe(number);
});

const coins = (min: number | null, max: number | null): StoredRule => ({
  trigger: { type: 'coin', coinMode: 'unit_range', min, max },
  effect: 'storm',
});

test('what is stored has its bounds in order, and nothing empty', () => {
  expect(finished({ ...coins(500, 100), label: ' ', note: '', params: {} })).toEqual(coins(100, 500));
  expect(finished({ ...coins(500, null), label: ' いけ ' })).toEqual({ ...coins(500, null), label: 'いけ' });
});

test('a new rule begins with what the game offers, even if that is nothing', () => {
  const effects = [
    { k: 'storm', label: '嵐', kind: 'sabotage' },
    { k: 'dash', label: 'ダッシュ', kind: 'assist' },
  ];
  expect(newRule({ effects, triggers: ['battle', 'like', 'gift'] })).toEqual({
    trigger: { type: 'like', every: 100 },
    effect: 'dash',
  });
  expect(newRule({})).toMatchObject({ trigger: { type: 'gift', giftName: '' }, effect: '' });
});

test('only what has a name and bounds can be made stronger', () => {
  const speed = { k: 'speed', label: '速さ', min: 1, max: 9 };
  const params = [speed, { ...speed, k: 'a-b' }, { k: 'gold', label: '金' }];
  expect(strengthsOf({ k: 'dash', label: 'ダッシュ', params })).toEqual([speed]);
});
