import { expect, test, vi } from 'vitest';
import type { WebAction } from '../../../../rules/editor/rules.ts';
import { webActionOf } from '../../../../rules/editor/web-action.ts';

vi.stubGlobal('window', {});
const { acSorted } = await import('./order.ts');
const { ruleTags } = await import('./tags.ts');
const uses = await import('./uses.ts');
const { actionUsesMc } = await import('../../../../rules/steps.ts');
const { NO_GIFTS, withList } = await import('../gifts/known-gifts.ts');

const rule = (fields: Readonly<Record<string, unknown>>): WebAction => webActionOf({ id: 1, ...fields });

test('rules stand in the order of what they cost; what is equal or has no price stays', () => {
  const gifts = withList(NO_GIFTS, [
    { id: 1, name: 'Cat', coins: 5 },
    { id: 2, name: 'Cat', coins: 799 },
  ]);
  const rules = Object.entries({
    custom: ['custom', {}],
    'cat for 799': ['gift', { giftName: 'Cat' }],
    'coins from 10': ['gift', { giftMode: 'coin', min: '10' }],
    'cat for 5': ['gift', { giftName: 'Cat', giftId: '1' }],
    poll: ['poll', { count: 1 }],
    'like 1': ['like', { count: 100 }],
    'like 2': ['like', { count: 100 }],
    total: ['gift', { giftMode: 'coin', coinMode: 'cumulative', threshold: 1000 }],
    unknown: ['gift', { giftName: 'Gone' }],
    follow: ['follow', { count: 3 }],
  }).map(([name, [triggerType, triggerData]]) => rule({ name, triggerType, triggerData }));
  const names = (order: 'cheap' | 'high') => acSorted(rules, order, gifts).map(({ name }) => name);
  const gift = ['unknown', 'cat for 5', 'coins from 10', 'cat for 799', 'total'];
  expect(names('cheap')).toEqual(['like 1', 'like 2', 'follow', ...gift, 'custom', 'poll']);
  expect(names('high')).toEqual([...[...gift].reverse(), 'follow', 'like 1', 'like 2', 'custom', 'poll']);
});

test.each([
  [{}, ''],
  [{ intervalMs: 1500 }, 'gap 1.5秒 間隔'],
  [{ repeatCount: 3 }, 'rep ×3 くり返し'],
  [{ repeatCount: 3, intervalMs: 50, delayMs: 2000 }, 'rep ×3|0.05秒 くり返し・間隔, delay 2秒 遅らせる'],
])('%o is marked "%s"', (fields, marks) => {
  expect(
    ruleTags(rule(fields))
      .map(({ icon, texts, title }) => `${icon} ${texts.join('|')} ${title}`)
      .join(', '),
  ).toBe(marks);
});

test('what a rule drives is read from its steps, for a rule of sounds alone is stored as one for Minecraft', () => {
  const say = { type: 'command', command: 'say' };
  const usesMc: [Parameters<typeof rule>[0], boolean][] = [
    [{ steps: [{ type: 'goal', delta: 1 }] }, false],
    [{ steps: [{ ...say, command: ' ' }], commands: ['x'] }, true],
    [{ device: 'mix', steps: [{ ...say, target: 'switchbot' }], commands: ['x'] }, false],
    [{ device: 'mix', steps: [null, say] }, true],
    [{ device: 'default', steps: [{ ...say, target: 'default' }] }, true],
    [{ device: 'pavlok', steps: [say] }, false],
  ];
  expect(usesMc.map(([fields]) => actionUsesMc(rule(fields)))).toEqual(usesMc.map(([, expected]) => expected));

  const games = ['b', '', 'a', 'b'].map((game) => ({ type: 'game', game }));
  expect(uses.actionGames(rule({ steps: games }))).toEqual(['b', 'a']);
  const egg = rule({ device: 'mix', steps: [{ type: 'roblox', pick: 'fendaro-egg' }] });
  const plain = rule({ device: 'roblox', steps: [{ type: 'command', pick: 'fendaro-egg' }] });
  expect([egg, plain].map((one) => [uses.actionUsesRoblox(one), uses.actionUsesRobloxEgg(one)])).toEqual([
    [true, true],
    [true, false],
  ]);
});
