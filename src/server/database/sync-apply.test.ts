import BetterSqlite3 from 'better-sqlite3';
import { beforeEach, expect, test, vi } from 'vitest';
import { temporaryDatabase } from '../../../test/database.ts';
import type { Database } from './index.ts';

let db: Database;
let file: BetterSqlite3.Database;
let connection: BetterSqlite3.Database;
const warnings: string[] = [];
beforeEach(() => {
  const pragma = vi.spyOn(BetterSqlite3.prototype, 'pragma');
  ({ db, file } = temporaryDatabase());
  // The database's own, which it keeps to itself.
  connection = pragma.mock.contexts[0] as BetterSqlite3.Database;
  pragma.mockRestore();
  warnings.length = 0;
});

const pull = (answer: unknown) => db.applySyncPull(answer, (message) => warnings.push(message));
const rows = (sql: string) => file.prepare(sql).all();
const value = (sql: string) => file.prepare(sql).pluck().get();

test('a set arrives with everything in it, and what refers to another row finds it here', () => {
  db.createActionSet(1, 'only here');
  const counts = pull({
    sets: [{ id: 41, name: '夜', is_favorite: true, source_template_id: '7.9', active_overlay_slot: 2, rev: 5 }],
    // Out of order: a slot's place among its set's profiles is its number.
    overlay_settings: [4, 2, 0, 1, 3].map((slot) => ({
      set_id: '41.0',
      slot,
      name: `n${slot}`,
      settings: '{"winGoal":9}',
    })),
    flags: [{ id: 'F1', name: '助け' }],
    roulettes: [{ id: 8, set_id: 41, name: 'r', gifts: ['', 'x', 5, 'x', 'y'], items: [{ name: 'a' }, {}] }],
    actions: [
      {
        id: 100,
        set_id: 41,
        name: 'ジャンプ',
        trigger_json: '{"type":"gift","data":{"giftName":"Rose"}}',
        params_json: JSON.stringify({
          steps: [
            { type: 'roulette', rouletteTagId: '8.0', seconds: 5 },
            { type: 'roulette', rouletteTagId: 99 },
            { type: 'command', rouletteTagId: 8 },
          ],
          flagId: 'F1',
          image: '/oi/a.png',
          sound: { url: 'https://s.example/a.mp3', volume: 0 },
          listHidden: true,
          delay_ms: '300ms',
        }),
        repeat_count: 0,
      },
      { id: 101, set_id: 41, params_json: { flagId: 404, flagName: '新しい', flagColor: '#ABCDEF' }, enabled: 0 },
    ],
  });
  expect(counts).toEqual({
    setsUpserted: 1,
    overlaysUpserted: 5,
    flagsUpserted: 1,
    roulettesUpserted: 1,
    actionsUpserted: 2,
    myScreenUpserted: 0,
    deleted: 0,
    skipped: 0,
  });
  const set = db.getSetsForUser()[0];
  expect(set).toMatchObject({ name: '夜', isFavorite: 1, updatedAt: expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:/) });
  const setId = set?.id ?? 0;
  expect(db.getSourceTemplateId(setId)).toBe(7);
  const slots = db.getOverlayProfiles(setId);
  expect(slots.map(({ name }) => name)).toEqual(['n0', 'n1', 'n2', 'n3', 'n4']);
  expect(slots[0]?.settings.winGoal).toBe(9);
  expect(db.getActiveOverlayProfileId(setId)).toBe(slots[2]?.id);

  const [roulette] = set?.roulettes ?? [];
  expect(roulette).toMatchObject({ gifts: ['x', 'y'], items: [{ name: 'a' }], color: '#e74c3c', remoteId: '8' });
  const [first, second] = set?.actions ?? [];
  expect(first).toMatchObject({
    triggerType: 'gift',
    triggerData: { giftName: 'Rose' },
    steps: [
      { type: 'roulette', rouletteTagId: roulette?.id, seconds: 5 },
      { type: 'roulette', rouletteTagId: null },
      { type: 'command', rouletteTagId: 8 },
    ],
    flagId: db.getFlags().find(({ name }) => name === '助け')?.id,
    actionImage: 'https://site.example/oi/a.png',
    audio: { url: 'https://s.example/a.mp3', file: null, name: '', volume: 0, kind: 'url' },
    listHidden: true,
    delayMs: 300,
    repeatCount: 1,
    enabled: true,
  });
  expect(second).toMatchObject({ enabled: false, flagId: db.getFlags().find(({ name }) => name === '新しい')?.id });
  expect(warnings).toEqual([]);
});

test('a later pull changes what is here and leaves what belongs to this machine', () => {
  pull({
    sets: [{ id: 1, name: 'a', active_overlay_slot: 0, updated_at: '2026-01-01' }],
    overlay_settings: [0, 1].map((slot) => ({ set_id: 1, slot })),
    actions: [{ id: 5, set_id: 1, name: 'x' }],
  });
  const setId = Number(value('SELECT id FROM sets'));
  const [, second] = db.getOverlayProfiles(setId);
  file.exec(
    "UPDATE sets SET server_spec = '{}', updated_at = '2026-01-02'; UPDATE actions SET audio_file = 'local.mp3'",
  );

  pull({
    sets: [{ id: '1.0', name: 'b', active_overlay_slot: 1 }],
    actions: [{ remote_id: '5', set_id: 1, name: 'y' }],
  });
  expect(rows('SELECT name, server_spec, updated_at FROM sets')).toEqual([
    { name: 'b', server_spec: '{}', updated_at: '2026-01-02' },
  ]);
  expect(rows('SELECT name, audio_file FROM actions')).toEqual([{ name: 'y', audio_file: 'local.mp3' }]);
  expect(db.getActiveOverlayProfileId(setId)).toBe(second?.id);
  // The rules that the live path keeps are those of the last pull.
  expect(db.getActionsForSet(setId)[0]?.name).toBe('y');
  pull({ actions: [{ id: 5, set_id: 1, name: 'z' }] });
  expect(db.getActionsForSet(setId)[0]?.name).toBe('z');
});

test('deletions hide rows, and a set is reported as deleted only by the pull that ended it', () => {
  const gone = { deleted_at: '2026-01-01T00:00:00.000Z' };
  expect(pull({ sets: [{ id: 1, ...gone, rev: 3 }] })).toMatchObject({ skipped: 1, deleted: 0 });
  expect(value('SELECT count(*) FROM sets')).toBe(0);

  pull({
    sets: [{ id: 1 }, { id: 2 }],
    actions: [{ id: 5, set_id: 1 }],
    roulettes: [{ id: 6, set_id: 1, gifts: ['x'] }],
  });
  const ended = pull({ sets: [{ id: 1, _deleted: true }], roulettes: [{ id: 6, set_id: 1, ...gone, gifts: ['x'] }] });
  expect(ended).toMatchObject({ deleted: 2, setsUpserted: 0, deletedSetLocalIds: [1] });
  expect(value('SELECT count(*) FROM roulette_gifts')).toBe(0);
  expect(db.getActionsForSet(1)).toHaveLength(1);

  // The same deletion again, as a held cursor brings it, must not end the Minecraft world of a new set.
  expect(pull({ sets: [{ id: 1, ...gone }] })).not.toHaveProperty('deletedSetLocalIds');
  // Deleted and brought back in one answer: the last one counts.
  expect(pull({ sets: [{ id: 2, ...gone }, { id: 2 }] })).not.toHaveProperty('deletedSetLocalIds');
  expect(db.getActionSetById(2)).not.toBeNull();
  pull({ sets: [{ id: 1 }] });
  expect(db.getActionSetById(1)).not.toBeNull();
});

test('rows that may fit later are asked for again, others are not', () => {
  const gone = { deleted_at: 'then' };
  const counts = pull({
    sets: [null, { name: 'no id', rev: 1 }, { id: '', rev: 1 }],
    overlay_settings: [null, { slot: 1, rev: 1 }, { set_id: 404, rev: 30 }, { set_id: 404, rev: 2, ...gone }],
    roulettes: [{ id: 1, rev: 20 }],
    actions: [
      { id: 1, set_id: 404, rev: '12' },
      { id: 2, set_id: 404, rev: 3, ...gone },
      { id: 3, set_id: 404 },
    ],
    flags: 'no list',
  });
  expect(counts).toMatchObject({ skipped: 11, retryFromRev: 12 });
  expect(warnings).toEqual([]);

  file.exec(
    "CREATE TRIGGER refuse BEFORE INSERT ON roulette_gifts WHEN NEW.gift_name = 'bad' BEGIN SELECT raise(ABORT, 'no'); END",
  );
  const partly = pull({
    sets: [{ id: 1 }],
    roulettes: [
      { id: 7, set_id: 1, gifts: ['good', 'bad'], rev: 8 },
      { id: 8, set_id: 1, gifts: ['good'], rev: 9 },
    ],
  });
  expect(partly).toMatchObject({ roulettesUpserted: 1, skipped: 1, retryFromRev: 8 });
  expect(rows('SELECT remote_id FROM roulettes')).toEqual([{ remote_id: '8' }]);
  expect(warnings).toEqual(['roulette適用スキップ: no']);
});

test('the account gets its screens, looks, names and switches; what is not sent stays', () => {
  const streamerId = db.createStreamerAccount('me', '');
  db.addUser('me', streamerId);
  db.updateStreamerProfile(streamerId, 'old', 'Steve');
  db.updateStreamerKick(streamerId, 'k', { channelId: 1, chatroomId: 2 });
  const item = { kind: 'gift', x: 1 };
  const counts = pull({
    my_screen: [
      { slot: 7, items: [item] },
      { slot: -1, items: [item] },
      null,
      { slot: 0, items: [item], _deleted: true },
    ],
    my_screen_active: { active_slot: 4 },
    account_ranking: { gift: { rankTitle: 'A' } },
    profile: { minecraftUsername: '', kickChannel: 'l' },
    features: { kick: true, webGames: ['g'] },
    effects: [],
  });
  expect(counts).toMatchObject({ myScreenUpserted: 5, skipped: 0 });
  const overlay = db.getAccountOverlaySettings(streamerId);
  expect(overlay.myScreens.map(({ items }) => items.length)).toEqual([0, 0, 0, 0, 1]);
  expect([overlay.myScreenActive, overlay.rankings.gift.rankTitle]).toEqual([4, 'A']);
  expect(db.getUser('me')).toMatchObject({ tiktokId: 'old', minecraftUsername: '', kickChannel: 'l', kickRooms: null });
  const settings = ['feature_youtube', 'feature_kick', 'feature_twitch', 'feature_webGames', 'live_effects'];
  expect(settings.map(db.getSetting)).toEqual(['0', '1', null, '["g"]', '[]']);

  expect(pull({ my_screen_active: { active_slot: 1 } })).toMatchObject({ myScreenUpserted: 0 });
  expect(db.getAccountOverlaySettings(streamerId)).toEqual({ ...overlay, myScreenActive: 1 });
});

test('a name that the site has not heard yet is not taken back by an older one', () => {
  const streamerId = db.createStreamerAccount('me', '');
  db.addUser('me', streamerId);
  db.updateStreamerProfile(streamerId, 'new', 'Steve');
  db.setSetting('profile_unsent', 'tiktokId,twitchChannel');
  pull({ profile: { tiktokId: 'old', minecraftUsername: 'Alex', twitchChannel: 'old' } });
  expect(db.getUser('me')).toMatchObject({ tiktokId: 'new', minecraftUsername: 'Alex', twitchChannel: '' });
});

test('a disk that fills up in the middle leaves nothing of the pull', () => {
  pull({ sets: [{ id: 1, name: 'before' }] });
  const answer = {
    sets: [{ id: 1, name: 'after' }],
    actions: Array.from({ length: 300 }, (_, id) => ({ id, set_id: 1, rev: id, name: 'x'.repeat(2000) })),
  };
  connection.pragma(`max_page_count = ${Number(value('PRAGMA page_count')) + 40}`);
  expect(() => pull(answer)).toThrow('full');
  expect(warnings).toEqual([]);
  expect(rows('SELECT name FROM sets')).toEqual([{ name: 'before' }]);
  expect(value('SELECT count(*) FROM actions')).toBe(0);

  connection.pragma('max_page_count = 100000');
  expect(pull(answer)).toMatchObject({ actionsUpserted: 300, skipped: 0 });
});

test('the cursor is the whole number that its text begins with', () => {
  expect(db.getSyncCursor()).toBe(0);
  for (const [cursor, stored] of [
    [12.9, '12'],
    ['x', '0'],
    ['1798699324786', '1798699324786'],
  ] as const) {
    db.setSyncCursor(cursor);
    expect([db.getSetting('sync_cursor'), db.getSyncCursor()]).toEqual([stored, Number(stored)]);
  }
});
