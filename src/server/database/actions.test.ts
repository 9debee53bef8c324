import BetterSqlite3 from 'better-sqlite3';
import { expect, test } from 'vitest';
import { temporaryDatabase } from '../../../test/database.ts';
import { createActions, soundVolume } from './actions.ts';
import { createTables, upgradeTables } from './schema.ts';
import { createSetRows } from './set-rows.ts';

test('whatever a row holds reads as a rule', () => {
  const { db, file } = temporaryDatabase();
  const setId = db.createActionSet(1, 'set');
  const insert = file.prepare(
    'INSERT INTO actions (set_id, device, trigger_json, params_json, audio, enabled) VALUES (?, ?, ?, ?, ?, ?)',
  );
  const wait = { type: 'wait', sec: 1 };
  const steps = [wait, { type: 'command', command: 'x' }, null, { type: 'command' }];
  const rows: [device: string | null, trigger: string, params: object, audio: string | null, expected: object][] = [
    // From before there were steps.
    [null, '{}', { commands: ['a', 'b'] }, null, { device: 'minecraft', triggerType: 'gift', commands: ['a', 'b'] }],
    ['minecraft', '{"type":"like","data":[1]}', { steps }, '{"url":', { commands: ['x', ''], steps, audio: null }],
    ['switchbot', 'broken', {}, '[]', { triggerData: {}, commands: [], steps: [] }],
    ['pavlok', '{"data":{"count":3}}', { steps: [wait] }, null, { triggerData: { count: 3 }, steps: [wait] }],
    ['goal-adjust', 'null', { goalDelta: -5, listHidden: true }, null, { goalDelta: -5, listHidden: true }],
    ['gtav', '{}', { selection: [1], showName: false, listHidden: 1 }, null, { selection: [1], showName: false }],
  ];
  for (const [device, trigger, params, audio] of rows) {
    insert.run(setId, device, trigger, JSON.stringify(params), audio, 0);
  }
  const rules = db.getActionsForSet(setId);
  expect(rules).toMatchObject(rows.map((row) => ({ ...row[4], enabled: false })));
  // Who finds a list of steps runs that and not the older commands.
  expect(rules.map((rule) => 'steps' in rule)).toEqual([false, true, true, true, false, false]);
  expect(rules.map((rule) => 'listHidden' in rule)).toEqual([false, false, false, false, true, false]);
});

test('a rule comes back as it was saved; what an update leaves out gets its default', () => {
  const { db, file } = temporaryDatabase();
  const setId = db.createActionSet(1, 'set');
  const draft = {
    setId,
    name: 7,
    triggerType: 'chat',
    triggerData: { text: '!tnt' },
    device: 'mix',
    steps: [{ type: 'command', command: 'say 1' }],
    audio: { url: 'https://site.example/a.mp3', name: 'boom' },
    description: `${'x'.repeat(499)}🎁`,
    flagId: '3',
    repeatCount: 0,
    delayMs: 500,
    showFirework: false,
    enabled: false,
  };
  const id = db.saveActionV2(1, draft) ?? 0;
  const saved = db.getActionById(id);
  expect(saved).toMatchObject({
    ...draft,
    name: '7',
    audio: { url: 'https://site.example/a.mp3', file: null, name: 'boom', volume: 100, kind: 'local' },
    description: 'x'.repeat(499),
    flagId: 3,
    repeatCount: 1,
    enabled: true,
  });

  db.setActionEnabled(id, false);
  file.exec("UPDATE sets SET updated_at = ''");
  expect(db.saveActionV2(1, { ...saved, setId: 99, audio: null, flagId: null })).toBe(id);
  expect(db.getActionById(id)).toEqual({ ...saved, audio: null, flagId: null, enabled: false });
  expect(db.getSetsForUser()[0]?.updatedAt).not.toBe('');

  expect(db.saveActionV2(1, { id: 999, name: 'gone' })).toBe(999);
  expect(db.saveActionV2(1, { name: 'no set' })).toBeNull();
  expect(() => db.saveActionV2(1, { setId: 99 })).toThrow('FOREIGN KEY');
  expect(db.getActionsForSet(setId)).toHaveLength(1);
});

test('only a volume that cannot be read is full volume', () => {
  const volumes = [undefined, null, '', 'loud', 0, '0', -3, 49.5, 150].map(soundVolume);
  expect(volumes).toEqual([100, 100, 100, 100, 0, 0, 0, 50, 100]);
});

test('rules keep their order through insertion, deletion and dragging', () => {
  const { db } = temporaryDatabase();
  const setId = db.createActionSet(1, 'set');
  const other = db.createActionSet(1, 'other');
  const add = (name: string, insertAfterId?: number) => db.saveActionV2(1, { setId, name, insertAfterId }) ?? 0;
  const order = () => db.getActionsForSet(setId).map(({ name, sortOrder }) => `${name}${sortOrder}`);
  const foreign = db.saveActionV2(1, { setId: other }) ?? 0;
  const [a, b, c] = [add('a'), add('b'), add('c')];
  add('d', a);
  add('e', foreign);
  expect(order()).toEqual(['a1', 'd2', 'b3', 'c4', 'e5']);

  db.updateActionImage(b, '/action-images/b.png');
  db.deleteActionV2(b);
  expect(db.getActionById(b)).toBeNull();
  expect(db.getAllActionImagesRaw()).toEqual([{ id: b, action_image: '/action-images/b.png' }]);
  add('f', b);
  expect(order()).toEqual(['a1', 'd2', 'f4', 'c5', 'e6']);

  db.reorderActionsV2(1, [c, 999, a]);
  db.reorderActionsV2(1, null);
  expect(order()).toEqual(['c0', 'a2', 'd2', 'f4', 'e6']);
});

test('rules are read once, and again after every change, whoever makes it', () => {
  const { db, file } = temporaryDatabase();
  const connection = new BetterSqlite3(':memory:');
  createTables(connection);
  upgradeTables(connection, { backupAtStart: () => '' }, '');
  const sets = createSetRows(connection);
  const actions = createActions(connection, sets);
  const [setId, otherId] = [sets.addSetRow('set'), sets.addSetRow('other')];
  const names = (id = setId) => actions.getActionsForSet(id).map(({ name }) => name);
  const id = actions.saveActionV2(1, { setId, name: 'a' }) ?? 0;
  expect(names()).toEqual(['a']);
  const others = actions.getActionsForSet(otherId);
  actions.saveActionV2(1, { id, name: 'a' });
  expect(actions.getActionsForSet(setId)).toBe(actions.getActionsForSet(setId));
  expect(actions.getActionsForSet(otherId)).toBe(others);

  const failing = connection.transaction(() => {
    actions.saveActionV2(1, { id, name: 'never' });
    expect(names()).toEqual(['never']);
    throw new Error('failed');
  });
  expect(failing).toThrow('failed');
  expect(names()).toEqual(['a']);

  connection.exec(`UPDATE actions SET set_id = ${otherId}`);
  expect([names(), names(otherId)]).toEqual([[], ['a']]);
  actions.deleteActionV2(id);
  expect(names(otherId)).toEqual([]);
  actions.saveActionV2(1, { setId, name: 'b' });
  expect(names()).toEqual(['b']);
  connection.exec('DELETE FROM sets');
  expect(names()).toEqual([]);

  db.saveActionV2(1, { setId: db.createActionSet(1, 'set'), name: 'a' });
  expect(db.getActionsForSet(1)).toHaveLength(1);
  file.exec('DELETE FROM actions');
  expect(db.getActionsForSet(1)).toEqual([]);
});
