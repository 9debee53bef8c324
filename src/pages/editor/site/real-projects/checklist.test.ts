import { expect, test } from 'vitest';
import type { Step } from '../../../../rules/records.ts';
import { checklist } from './checklist.ts';

const device = (deviceType: string) => ({ deviceId: 'E8', deviceName: '', deviceType, infrared: false });
const room = (...types: string[]) => ({ all: types.map(device), problem: '' });
const rule = (...steps: Step[]) => ({ device: 'switchbot', steps });
const on = { type: 'command', target: 'switchbot', deviceId: 'E8', command: 'turnOn' };
const wait = { type: 'wait', sec: 3 };

const NO_PLUG = 'SwitchBot のアプリでプラグミニを登録してください';
const NO_RULE = 'SwitchBot の行がありません';

test.each([
  ['all is ready', room('Bot', 'Plug Mini (JP)'), [rule(on, wait, on)], ['done', 'done', 'done']],
  ['nothing is read yet', null, null, ['unknown', 'unknown', 'unknown']],
  ['nobody answers', { all: [], problem: 'まだ' }, [rule(on)], ['まだ', 'missing', 'done']],
  ['the account has other things', room('Bot'), [rule(on)], ['done', NO_PLUG, 'done']],
  ['there are no rules', room('plug'), [], ['done', 'done', NO_RULE]],
  [
    'no rule switches anything',
    room('plug'),
    [rule(wait), { device: 'minecraft', steps: [{ type: 'command' }] }],
    ['done', 'done', NO_RULE],
  ],
  [
    'a step of an old rule names neither target nor plug',
    room('plug'),
    [rule(on), rule({ type: 'command' }, { type: 'command' })],
    ['done', 'done', 'プラグが選ばれていない行が 1 個あります（行を押して選びます）'],
  ],
  [
    'a plug that nobody tells what to do stays as it is',
    room('plug'),
    [rule(on), rule(on, wait, { ...on, command: '' })],
    ['done', 'done', '動作が選ばれていない行が 1 個あります（行を押して選びます）'],
  ],
])('%s', (_, machines, rules, expected) => {
  expect(checklist(machines, rules).map(({ is, reason }) => reason || is)).toEqual(expected);
});
