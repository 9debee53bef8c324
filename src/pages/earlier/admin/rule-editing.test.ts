import { beforeEach, expect, test, vi } from 'vitest';
import type { Step } from '../../../rules/records.ts';
import { changeRow } from '../../editor/rules/steps/step-rows.ts';
import { saveRule } from '../rules/save-rule.ts';
import { commandsAmong, openedRule, openRuleOf } from './rule-editing.ts';

vi.hoisted(() => vi.stubGlobal('window', {}));
vi.mock('../rules/save-rule.ts', () => ({ saveRule: vi.fn(async () => true) }));
beforeEach(() => vi.clearAllMocks());

const say = { type: 'command', command: 'say a', repeat: 5 };
const said = { ...say, command: 'say b' };
const win = { type: 'win', delta: 1 };
const wait = { type: 'wait', sec: 1 };
const zap = { type: 'pavlok', stimulus: 'zap' };
const lamp = { type: 'command', deviceId: 'E8A1', command: 'turnOn', parameter: null };
const lampAmong = { ...lamp, target: 'switchbot' };

/** Opens a rule as the server pushes it, types over its first command or not, and saves it. */
async function saved(device: string, steps: Step[], typed?: string) {
  const commands = steps.filter(({ type }) => type === 'command').map(({ command }) => command);
  openRuleOf('hanako', {
    id: 1,
    name: '花火',
    triggerType: 'follow',
    triggerData: { count: 1 },
    device,
    steps,
    commands,
  });
  const editing = openedRule.value ?? expect.fail();
  const rows = editing.draft.value.steps;
  const [first = expect.fail()] = commandsAmong(rows);
  if (typed) editing.change({ steps: changeRow(rows, first.key, { ...first.step, command: typed }) });
  editing.change({ name: '大花火' });
  await editing.save();
  return vi.mocked(saveRule).mock.lastCall?.[1];
}

test.each<[device: string, steps: Step[], savedDevice: string, savedSteps: Step[]]>([
  ['minecraft', [say, win], 'minecraft', [said, win]],
  ['mix', [lampAmong, say, wait, zap], 'mix', [lampAmong, said, wait, zap]],
  ['switchbot', [lamp], 'mix', [lampAmong, { type: 'command', command: 'say b' }]],
])('a command typed in a rule for %s leaves its other steps: %j', async (device, steps, savedDevice, savedSteps) => {
  const parts = { name: '大花火', device: savedDevice, steps: savedSteps };
  expect(await saved(device, steps, 'say b')).toEqual(expect.objectContaining(parts));
});

test.each([
  ['switchbot', [lamp]],
  ['pavlok', [zap]],
  ['minecraft', [win]],
  ['gtav', []],
])('a rule for %s without a command can be renamed, and does what it did', async (device, steps) => {
  expect(await saved(device, steps)).toMatchObject({ name: '大花火', device, steps });
});
