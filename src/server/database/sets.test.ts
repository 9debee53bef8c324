import { expect, test, vi } from 'vitest';
import { temporaryDatabase } from '../../../test/database.ts';

test('flags keep their order, fall back to their colour and leave their rules when they go', () => {
  const { db } = temporaryDatabase();
  const colors = ['#ABCDEF', '#fff', 'red', undefined];
  const [a = 0, b = 0, c = 0, d = 0] = colors.map((color, i) => db.createFlag(`flag ${i}`, color));
  expect(db.getFlags().map(({ color }) => color)).toEqual(['#abcdef', '#c0392b', '#c0392b', '#c0392b']);

  const setId = db.createActionSet(1, 'set');
  db.saveActionV2(1, { setId, flagId: b });
  db.deleteFlag(b);
  expect(db.getActionsForSet(setId)[0]?.flagId).toBeNull();
  expect(db.getFlagById(b)).toBeNull();
  db.reorderFlags([d, a]);
  db.reorderFlags('a');
  db.updateFlag(c, `${'x'.repeat(59)}🎁`, '#000000');
  const e = db.createFlag('last', '');
  expect(db.getFlags().map(({ id, sortOrder }) => [id, sortOrder])).toEqual([
    [d, 1],
    [a, 2],
    [c, 3],
    [e, 4],
  ]);
  expect(db.getFlagById(c)).toEqual({ id: c, name: 'x'.repeat(59), color: '#000000', sortOrder: 3 });
});

test('a roulette holds each gift once, and items only as they can be spun', () => {
  const { db, file } = temporaryDatabase();
  const setId = db.createActionSet(1, 'set');
  const id = db.createRoulette(setId, '', '#E74C3C');
  expect(db.setRouletteGifts(id, [' Rose ', 'Rose', '', 5, 'Lion'])).toBe(2);
  db.addRouletteGift(id, 'Rose ');
  db.addRouletteGift(id, ' ');
  db.addRouletteGift(0, 'Rose');
  db.addRouletteGift(id, 'Perfume');
  db.removeRouletteGift(id, 'Lion');
  db.removeRouletteGift(id, 'Galaxy');
  expect(db.getRouletteGifts(id)).toEqual(['Rose', 'Perfume']);

  db.setRouletteItems(id, 'items', 'always', [{ name: 'win', pct: 10 }, { pct: 5 }]);
  const items = [{ name: 'win', pct: 10, image: null }];
  const expected = { name: 'ルーレット', color: '#e74c3c', mode: 'items', display: 'always', items };
  expect(db.getRouletteById(id)).toMatchObject(expected);
  db.updateRoulette(id, 'mine', 'blue');
  expect(db.getRouletteById(id)).toMatchObject({ ...expected, name: 'mine', color: '#c0392b' });
  file.exec("UPDATE roulettes SET items_json = '[{'");
  expect(db.getRouletteById(id)?.items).toEqual([]);

  const second = db.createRoulette(setId, 'second', '');
  db.reorderRoulettes([second, id]);
  expect(db.getOrCreateDefaultRoulette(setId).id).toBe(second);
  db.deleteRoulette(second);
  expect(db.getRouletteById(second)).toBeNull();
  expect(db.getRoulettesForSet(setId).map((roulette) => roulette.id)).toEqual([id]);
  expect(() => db.createRoulette(99, 'no set', '')).toThrow('FOREIGN KEY');
});

test('a set without a roulette gets one with the gifts of its rules', () => {
  const { db } = temporaryDatabase();
  const setId = db.createActionSet(1, 'set');
  for (const [triggerType, giftName] of [['gift', 'Rose'], ['like', 'Lion'], ['gift', 'Rose'], ['gift']]) {
    db.saveActionV2(1, { setId, triggerType, triggerData: { giftName } });
  }
  const { id } = db.getOrCreateDefaultRoulette(setId);
  expect(db.getOrCreateDefaultRoulette(setId)).toMatchObject({ id, name: 'ルーレット', color: '#e74c3c' });
  expect(db.getSetsForUser()[0]?.roulettes).toMatchObject([{ id, gifts: ['Rose'] }]);
});

test('favourites come first, then the set edited last', () => {
  const { db, file } = temporaryDatabase();
  const [a, b, c] = ['A', 'B', 'C'].map((name) => db.createActionSet(1, name)) as [number, number, number];
  const date = file.prepare('UPDATE sets SET updated_at = ? WHERE id = ?');
  date.run('2026-01-08 10:00:00', a);
  date.run('2026-01-01 10:00:00', b);
  date.run('2026-01-09 10:00:00', c);
  const order = () => db.getSetsForUser().map(({ name }) => name);
  db.toggleSetFavorite(b);
  expect(order()).toEqual(['B', 'C', 'A']);
  db.toggleSetFavorite(a);
  expect(order()).toEqual(['A', 'B', 'C']);
  db.toggleSetFavorite(a);
  db.createFlag('flag', '');
  db.createRoulette(a, '', '');
  db.setSourceTemplateId(a, '42');
  expect(order()).toEqual(['B', 'C', 'A']);

  // Everything else that edits a set brings it up.
  const id = db.saveActionV2(1, { setId: a }) ?? 0;
  const edits = [
    () => db.saveActionV2(1, { id }),
    () => db.reorderActionsV2(1, [id]),
    () => db.deleteActionV2(id),
    () => db.renameActionSet(a, 1, 'A'),
    () => db.setServerSpec(a, {}),
  ];
  for (const edit of edits) {
    date.run('2026-01-08 10:00:00', a);
    edit();
    expect(order(), edit.toString()).toEqual(['B', 'A', 'C']);
  }
});

test('a deleted set is gone with all that is in it, or not at all', () => {
  const { db, file } = temporaryDatabase();
  const setId = db.createActionSet(1, 'set');
  db.setServerSpec(setId, { version: '1.21' });
  const actionId = db.saveActionV2(1, { setId }) ?? 0;
  const rouletteId = db.createRoulette(setId, '', '');
  const found = () => [
    db.getActionSetById(setId),
    db.getActionById(actionId),
    db.getRouletteById(rouletteId),
    db.getOverlayProfiles(setId)[0] ?? null,
    ...db.getAllActionSets(),
  ];
  const before = found();

  // What a full disk does: SQLite itself ends the transaction.
  const refuse = (how: string) =>
    file.exec(`DROP TRIGGER IF EXISTS refuse;
      CREATE TRIGGER refuse BEFORE UPDATE ON roulettes BEGIN SELECT RAISE(${how}, 'refused'); END`);
  refuse('ROLLBACK');
  expect(() => db.deleteActionSet(setId)).toThrow('refused');
  expect(found()).toEqual(before);

  refuse('ABORT');
  db.deleteActionSet(setId);
  expect(found()).toEqual([null, null, before[2], null]);
  expect(db.getServerSpec(setId)).toEqual({ version: '1.21' });
});

test('a server spec that cannot be read is reported and the set still loads', () => {
  const { db, file } = temporaryDatabase();
  const setId = db.createActionSet(1, 'set');
  expect(db.getServerSpec(setId)).toBeNull();
  file.exec("UPDATE sets SET server_spec = '{'");
  const error = vi.spyOn(console, 'error').mockReturnValue();
  expect(db.getAllActionSets()).toMatchObject([{ id: setId, serverSpec: null }]);
  expect(error).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^⚠️ sets\.server_spec のparseに失敗しました \(set 1\): ./),
  );
  error.mockRestore();
  db.setServerSpec(setId, null);
  expect(file.prepare('SELECT server_spec FROM sets').pluck().get()).toBeNull();

  const stored = ['42', 7.9, 'abc', null].map((id) => {
    db.setSourceTemplateId(setId, id);
    return db.getSourceTemplateId(setId);
  });
  expect(stored).toEqual([42, 7, null, null]);
});

test('the pages of an account get its names, sets and flags', () => {
  const { db } = temporaryDatabase();
  expect(db.getStreamerData(1)).toBeNull();
  const streamerId = db.createStreamerAccount('streamer', '');
  db.addUser('local-user', streamerId);
  db.updateStreamerProfile(streamerId, 'tiktok', 'Steve');
  db.createActionSet(1, 'set');
  db.createFlag('flag', '');
  expect(db.getStreamerData(streamerId)).toEqual({
    dbId: 1,
    username: 'local-user',
    tiktokId: 'tiktok',
    minecraftUsername: 'Steve',
    sets: db.getSetsForUser(),
    flags: db.getFlags(),
  });
});
