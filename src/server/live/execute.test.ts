import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Action } from '../../rules/records.ts';
import type { Services } from '../services.ts';
import { createExecute } from './execute.ts';

const calls = vi.fn();
const note =
  (what: string, answer?: unknown) =>
  (...values: unknown[]) => {
    calls(what, ...values);
    return answer;
  };
const done = () => calls.mock.calls;
const logged = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
});
afterEach(() => vi.useRealTimers());

const rule = (id: number, more: object = {}) =>
  ({
    id,
    name: `Rule ${id}`,
    triggerType: 'gift',
    triggerData: { giftName: 'Rose' },
    repeatCount: 1,
    intervalMs: 0,
    delayMs: 0,
    commands: [],
    audio: null,
    device: 'minecraft',
    enabled: true,
    ...more,
  }) as unknown as Action;

/** Set 1 is live, set 2 is another one. */
function createWith(rules: Action[], more: object = {}) {
  return createExecute({
    connections: { connections: new Map([['me', { setId: 1 }]]) },
    db: {
      getUser: (username: string) => (username === 'me' ? {} : null),
      getActionsForSet: (setId: number) => (setId === 1 ? rules : [rule(99, { device: 'mix', steps: [{}] })]),
    },
    emitters: { emitLog: note('log'), emitPlayAudio: (_: string, audio: unknown) => audio && calls('sound', audio) },
    feed: { emitOverlayFeed: ({ id }: Action) => calls('feed', id) },
    gameServers: { checkRunningSetMismatch: () => null, isGameRunning: () => true },
    log: { log: logged, warn: logged, debug() {} },
    player: { getResolved: () => 'Alex' },
    rcon: { sendViaRcon: note('rcon', Promise.resolve(true)) },
    roblox: {},
    steps: {
      fillCommand: (command: string) => `filled ${command}`,
      runMinecraftSteps: note('steps'),
      runMixSteps: note('mix'),
    },
    ...more,
  } as unknown as Services);
}

const roses = { giftName: 'Rose', giftCount: 4, viewerName: 'Bob' };

test('a gift runs its rules as often as it was paid for, each on its device, the sound first and once', () => {
  const wait = { type: 'wait' };
  const game = { type: 'game' };
  const execute = createWith([
    rule(1, { commands: ['say 1', ' ', 'say 2'], repeatCount: 3, intervalMs: 50, audio: 'ding' }),
    rule(2, { device: 'default', steps: [wait] }),
    rule(3, { enabled: false, commands: ['say 3'] }),
    rule(4, { triggerData: { giftName: 'Lion' }, commands: ['say 4'] }),
    rule(5, { device: 'game', steps: [{ type: 'command' }, game] }),
    rule(6, { device: 'mix', steps: [wait] }),
    rule(7, { device: 'goal-adjust', steps: [wait], audio: 'dong' }),
    rule(8, { device: 'pavlok', steps: [game] }),
  ]);
  execute.executeActionsForTrigger('me', 'gift', roses);
  const run = { username: 'me', playerName: 'Alex', setId: 1, viewerName: 'Bob', units: 4, outcomeDepth: 0 };
  expect(done().filter(([what]) => what !== 'feed')).toEqual([
    ['sound', 'ding'],
    ['rcon', ['filled say 1', 'filled say 2'], 12, 50, 'me'],
    ['steps', [wait], 4, 0, expect.objectContaining({ ...run, actionName: 'Rule 2' })],
    ['steps', [game], 4, 0, expect.objectContaining({ ...run, playerName: null })],
    ['mix', [wait], 4, 0, expect.objectContaining(run)],
    ['sound', 'dong'],
  ]);
  expect(execute.getMatchingActions('me', 'gift', roses).map(({ id }) => id)).toEqual([1, 2, 5, 6, 7, 8]);
});

test('the set that is asked for counts, else the live one; without a set or an account nothing runs', () => {
  const execute = createWith([rule(1)]);
  const found = (username: string, setId?: number | null) =>
    execute.getMatchingActions(username, 'gift', roses, setId).map(({ id }) => id);
  expect([found('me'), found('me', 0), found('me', 2), found('you'), found('you', 2)]).toEqual([
    [1],
    [1],
    [99],
    [],
    [],
  ]);
});

test('a delayed rule sounds at once and runs later, at the player of the moment it was set off', async () => {
  const player = { name: 'Alex' };
  const execute = createWith([rule(1, { commands: ['say'], delayMs: 2000, audio: 'ding' })], {
    player: { getResolved: () => player.name },
    steps: { fillCommand: (command: string, name: string) => `${name}: ${command}` },
  });
  execute.executeActionsForTrigger('me', 'gift', roses);
  player.name = 'Eve';
  await vi.advanceTimersByTimeAsync(1999);
  expect(done()).toEqual([
    ['feed', 1],
    ['sound', 'ding'],
  ]);
  await vi.advanceTimersByTimeAsync(1);
  expect(done()[2]).toEqual(['rcon', ['Alex: say'], 4, 0, 'me']);
});

test('a hit of a wheel runs its one rule, whatever its trigger, unless the rule is off', () => {
  const steps = [{ type: 'wait' }];
  const execute = createWith([
    rule(1, { steps }),
    rule(2, { steps, triggerType: 'chat' }),
    rule(3, { steps, enabled: false }),
  ]);
  for (const id of ['2', 3]) {
    execute.executeActionsForTrigger('me', 'gift', { ...roses, __onlyActionId: id, __outcomeDepth: 1 });
  }
  expect(done()).toEqual([['steps', steps, 4, 0, expect.objectContaining({ actionName: 'Rule 2', outcomeDepth: 1 })]]);
});

test("a roulette's result runs the rules of the gift itself, and none for what a gift costs", () => {
  const upTo10 = { triggerData: { giftMode: 'coin', max: 10 } };
  const spin = { steps: [{ type: 'roulette' }] };
  const execute = createWith([rule(1, { ...upTo10, ...spin }), rule(2, upTo10), rule(3, spin)]);
  const matching = (more: object) =>
    execute.getMatchingActions('me', 'gift', { ...roses, ...more }).map(({ id }) => id);
  expect(matching({})).toEqual([1, 2, 3]);
  expect(matching({ fromRoulette: true })).toEqual([3]);
  execute.executeActionsForTrigger('me', 'gift', { ...roses, fromRoulette: true });
  expect(done().filter(([what]) => what === 'feed')).toEqual([['feed', 3]]);
});

test('without a player plain commands are skipped with a line; a run that fails ends alone', async () => {
  const steps = [{ type: 'wait' }];
  const runMinecraftSteps = vi.fn().mockRejectedValueOnce(new Error('broken')).mockResolvedValue(undefined);
  const execute = createWith([rule(1, { name: '' }), rule(2, { steps }), rule(3, { steps })], {
    player: { getResolved: () => null },
    steps: { runMinecraftSteps },
  });
  execute.executeActionsForTrigger('me', 'gift', roses);
  await vi.runAllTimersAsync();
  expect(done()).toContainEqual(['log', '⚠️ 対象プレイヤーが未確定のため実行をスキップ: (名前なし)', 'me']);
  expect(runMinecraftSteps).toHaveBeenCalledTimes(2);
  expect(logged).toHaveBeenCalledWith('crash', 'broken');
});

test.each([true, false])('a rule that only sounds misses no game, whether one runs: %s', (isRunning) => {
  const execute = createWith([rule(1, { audio: 'ding' }), rule(2, { commands: ['say'] })], {
    gameServers: { checkRunningSetMismatch: () => null, isGameRunning: () => isRunning },
    player: { getResolved: () => null },
    steps: { missPlayer: ({ actionName }: { actionName: string }) => calls('missed', actionName) },
  });
  execute.executeActionsForTrigger('me', 'gift', roses);
  expect(done().filter(([what]) => what === 'missed')).toEqual([['missed', 'Rule 2']]);
});

test('a sound that fails silences no rule; a rule with nothing for its device leaves a line', () => {
  const emitPlayAudio = () => {
    throw new Error('no line');
  };
  const rules = [
    rule(1, { device: 'game', steps: [{ type: 'command' }] }),
    rule(2, { device: 'goal-adjust' }),
    rule(3, { commands: ['say'] }),
  ];
  createWith(rules, { emitters: { emitPlayAudio } }).executeActionsForTrigger('me', 'gift', roses);
  expect(done()).toContainEqual(['rcon', ['filled say'], 4, 0, 'me']);
  const said = logged.mock.calls.map(([, line]) => line).filter((line) => line.includes('手順がありません'));
  expect(said).toEqual([expect.stringContaining('「Rule 1」には「game」'), expect.stringContaining('「Rule 2」')]);
});

test("another set's running world is told of once a minute, and the rules run", () => {
  const mismatch = { runningSetId: 2, runningSetName: 'Two', actionSetId: 1, actionSetName: 'One' };
  const gameServers = { checkRunningSetMismatch: () => mismatch };
  createWith([rule(1, { device: 'pavlok' })], { gameServers }).executeActionsForTrigger('me', 'gift', roses);
  expect(done().filter(([what]) => what === 'log')).toEqual([]);
  const execute = createWith([rule(1, { commands: ['say'] })], { gameServers });
  for (const seconds of [0, 30, 31]) {
    vi.advanceTimersByTime(seconds * 1000);
    execute.executeActionsForTrigger('me', 'gift', roses);
  }
  expect(done().filter(([what]) => what === 'log')).toEqual([
    ['log', '⚠️ 起動中のマイクラは「Two」です（実行するのは「One」の演出）', 'me'],
    ['log', '⚠️ 起動中のマイクラは「Two」です（実行するのは「One」の演出）', 'me'],
  ]);
  expect(done().filter(([what]) => what === 'rcon')).toHaveLength(3);
});
