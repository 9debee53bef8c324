import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryDatabase } from '../../../test/database.ts';

test('a copy holds what the set holds, and its roulette steps spin its own roulettes', () => {
  const { db, file } = temporaryDatabase();
  const source = db.createActionSet(1, 'Quest');
  db.toggleSetFavorite(source);
  db.setServerSpec(source, { version: '1.21' });
  const gone = db.createRoulette(source, 'gone', '');
  const gifts = db.createRoulette(source, 'gifts', '#111111');
  db.setRouletteGifts(gifts, ['Rose', 'Lion']);
  const items = db.createRoulette(source, 'items', '#222222');
  db.setRouletteItems(items, 'items', 'always', [{ name: 'win', pct: 10 }]);
  db.deleteRoulette(gone);

  const spin = (rouletteTagId: unknown) => ({ type: 'roulette', rouletteTagId, seconds: 9 });
  const wait = { type: 'wait', sec: 1 };
  const flagId = db.createFlag('flag', '');
  const last = db.saveActionV2(1, { setId: source, name: 'last', steps: [wait], flagId }) ?? 0;
  const first = db.saveActionV2(1, { setId: source, name: 'spins', steps: [spin(items), wait, spin(String(gifts))] });
  const dead = db.saveActionV2(1, { setId: source, name: 'dead', steps: [spin(gone), spin(null)] });
  db.deleteActionV2(db.saveActionV2(1, { setId: source, name: 'deleted' }) ?? 0);
  db.reorderActionsV2(1, [first, dead, last]);
  db.setActionEnabled(last, false);
  // Stored by another version: copied byte for byte.
  const params = '{ "steps":[{"type":"new"}],  "later":1 }';
  file.prepare('UPDATE actions SET params_json = ? WHERE id = ?').run(params, last);
  file.exec(`UPDATE overlay_profiles SET settings = '{"rankCount":3}'`);
  const active = db.getOverlayProfiles(source)[2]?.id ?? 0;
  db.setActiveOverlayProfileId(source, active);

  const copy = db.copyActionSet(source) ?? 0;
  const [original, copied] = [source, copy].map((id) => db.getSetsForUser().find((set) => set.id === id));
  expect(copied).toMatchObject({ name: 'Quest のコピー', isFavorite: 0 });
  expect(db.getServerSpec(copy)).toEqual({ version: '1.21' });

  const [giftsCopy, itemsCopy] = copied?.roulettes ?? [];
  expect([giftsCopy, itemsCopy]).toMatchObject([
    { name: 'gifts', color: '#111111', mode: 'gifts', gifts: ['Rose', 'Lion'] },
    { name: 'items', mode: 'items', display: 'always', items: [{ name: 'win', pct: 10 }] },
  ]);
  expect(copied?.actions.map(({ name, steps, sortOrder }) => [name, steps, sortOrder])).toEqual([
    ['spins', [spin(itemsCopy?.id), wait, spin(giftsCopy?.id)], 1],
    ['dead', [spin(null), spin(null)], 2],
    ['last', [{ type: 'new' }], 3],
  ]);
  const lastCopy = copied?.actions[2];
  expect(lastCopy).toEqual({ ...original?.actions[2], id: lastCopy?.id, setId: copy, sortOrder: 3, enabled: false });
  expect(file.prepare('SELECT params_json FROM actions WHERE id = ?').pluck().get(lastCopy?.id)).toBe(params);

  const profiles = db.getOverlayProfiles(copy);
  expect(profiles.map(({ name }) => name)).toEqual(['枠1', '枠2', '枠3', '枠4', '枠5']);
  expect(db.getActiveOverlayProfileId(copy)).toBe(profiles[2]?.id);
  expect(db.getOverlayProfileRawSettings(profiles[0]?.id ?? 0)).toEqual({ rankCount: 3 });

  db.deleteOverlayProfile(active, source);
  expect(db.getActiveOverlayProfileId(db.copyActionSet(source) ?? 0)).toBeNull();
  expect(db.copyActionSet(99)).toBeNull();
});

test('what a wheel or a gacha of a copy sets off are rules of the copy', () => {
  const { db, file } = temporaryDatabase();
  const source = db.createActionSet(1, 'set');
  const win = { k: 'win', d: 2 };
  const run = (a: unknown) => ({ k: 'action', a });
  const wheel = (...hits: unknown[]) => ({ type: 'wheel', tpl: 1, hits });
  const later = db.saveActionV2(1, { setId: source, name: 'later' }) ?? 0;
  const known = db.saveActionV2(1, { setId: source, name: 'known to the site' }) ?? 0;
  file.prepare('UPDATE actions SET remote_id = ? WHERE id = ?').run('901', known);
  const steps = [wheel(run(later), null, win, run(901), run(77))];
  const draws = db.saveActionV2(1, { setId: source, name: 'draws', device: 'mix', steps });
  db.reorderActionsV2(1, [draws, later, known]);

  const copied = db.getActionsForSet(db.copyActionSet(source) ?? 0);
  expect(copied[0]?.steps).toEqual([wheel(run(copied[1]?.id), null, win, run(copied[2]?.id), run(77))]);
  expect(db.getActionsForSet(source)[0]?.steps).toEqual(steps);
});

test('a copy is named in the language that the streamer has chosen', () => {
  const { db } = temporaryDatabase({ PROGRAM_DIR: join(import.meta.dirname, '..', '..', '..'), AUTH_UI_LANG: 'en' });
  const copy = db.copyActionSet(db.createActionSet(1, '夜の{x}')) ?? 0;
  expect(db.getActionSetById(copy)?.name).toBe('Copy of 夜の{x}');
});

test('an imported set holds what its share code holds', () => {
  const { db } = temporaryDatabase();
  const flag = db.createFlag('boss', '#111111');
  db.deleteFlag(db.createFlag('old', ''));
  const spin = (tagIndex?: unknown) => ({ type: 'roulette', tagIndex, seconds: 9 });
  const actions = [
    { name: 'spins', device: 'mix', steps: [spin(1), spin(5), spin(null), { type: 'wait' }], flagName: 'boss' },
    { id: 1, setId: 1, name: 'old form', commands: ['say 1'], enabled: false, flagName: 'old', flagColor: '#222222' },
    { name: 'on', enabled: 0, triggerType: 'like', triggerData: { count: 100 } },
  ];
  const roulettes = [
    { name: 'gifts', color: '#333333', gifts: [' Rose', 'Rose'], display: 'always' },
    { name: 'items', mode: 'items', display: 'always', items: [{ name: 'win' }] },
  ];
  const overlays = Array.from({ length: 7 }, (_, slot) => ({
    name: slot ? `slot ${slot}` : '',
    settings: { winGoal: slot },
  }));
  const id = db.importActionSet(1, 'code', null, actions, 'category', 'template', '', [], overlays, 3, roulettes);

  const set = db.getSetsForUser()[0];
  expect(set).toMatchObject({ id, categoryName: 'category', templateName: 'template', categoryIconUrl: null });
  expect(set?.roulettes).toMatchObject([
    { name: 'gifts', color: '#333333', mode: 'gifts', display: 'spin', gifts: ['Rose'] },
    { name: 'items', mode: 'items', display: 'always', items: [{ name: 'win' }], gifts: [] },
  ]);
  const spun = (rouletteTagId: unknown) => ({ type: 'roulette', rouletteTagId, seconds: 9 });
  expect(set?.actions).toMatchObject([
    { steps: [spun(set?.roulettes[1]?.id), spun(null), spun(null), { type: 'wait' }], flagId: flag, sortOrder: 1 },
    { name: 'old form', commands: ['say 1'], enabled: false, sortOrder: 2 },
    { triggerType: 'like', triggerData: { count: 100 }, enabled: true, flagId: null, sortOrder: 3 },
  ]);
  expect(db.getFlags()).toMatchObject([
    { name: 'boss', color: '#111111' },
    { id: set?.actions[1]?.flagId, name: 'old', color: '#222222' },
  ]);
  const profiles = db.getOverlayProfiles(id);
  expect(profiles.map(({ name, settings }) => [name, settings.winGoal])).toEqual([
    ['枠1', 0],
    ['slot 1', 1],
    ['slot 2', 2],
    ['slot 3', 3],
    ['slot 4', 4],
  ]);
  expect(db.getActiveOverlayProfileId(id)).toBe(profiles[3]?.id);
});

test('a code without overlays gets the five default ones, with its smart bar items', () => {
  const { db } = temporaryDatabase();
  const items = (smartbarItems: unknown) => {
    const id = db.importActionSet(1, 'code', null, [], null, null, null, smartbarItems, []);
    const profiles = db.getOverlayProfiles(id);
    expect(db.getActiveOverlayProfileId(id)).toBe(profiles[0]?.id);
    return profiles.map(({ settings }) => settings.smartbarItems.length);
  };
  expect(items([])).toEqual([0, 0, 0, 0, 0]);
  expect(items(null)).toEqual([6, 6, 6, 6, 6]);
});

test('a set that cannot be made whole is not made', () => {
  const { db, file } = temporaryDatabase();
  const source = db.createActionSet(1, 'set');
  db.saveActionV2(1, { setId: source });
  file.exec(`CREATE TRIGGER refuse BEFORE INSERT ON overlay_profiles BEGIN SELECT RAISE(ABORT, 'refused'); END`);
  expect(() => db.createActionSet(1, 'new')).toThrow('refused');
  expect(() => db.copyActionSet(source)).toThrow('refused');
  expect(() => db.importActionSet(1, 'code', null, [{ flagName: 'flag' }])).toThrow('refused');
  expect(db.getSetsForUser()).toHaveLength(1);
  expect(db.getFlags()).toEqual([]);
  expect(file.prepare('SELECT count(*) FROM actions').pluck().get()).toBe(1);
});
