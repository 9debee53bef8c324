import { beforeEach, expect, test, vi } from 'vitest';
import { temporaryDatabase } from '../../../test/database.ts';
import type { Services } from '../services.ts';
import { editCommands } from './edit-commands.ts';
import type { Caller, Payload } from './page-commands.ts';

let db: Services['db'];
let send: (command: string, payload?: Payload) => unknown;
/** What the pages and the overlays have heard. */
const told = { pages: vi.fn(), overlays: vi.fn() };

beforeEach(() => {
  vi.clearAllMocks();
  ({ db } = temporaryDatabase());
  const kept = (value: unknown) => (value ? `kept ${value}` : null);
  const { account, owner } = editCommands({
    actionMedia: { persistActionImage: kept, persistAudioFile: kept },
    config: {},
    db,
    emitters: { emitSettings: told.pages, emitLog() {} },
    log: { log() {} },
    mcPool: { getManager() {} },
    overlayPush: { relayNotify: told.overlays },
  } as unknown as Services);
  send = (command, payload = {}) => ({ ...account, ...owner })[command]?.(payload, { username: 'me' } as Caller);
});

const names = () => db.getSetsForUser().map(({ name, isFavorite }) => [name, isFavorite]);

test('sets are made, copied, renamed and pinned', () => {
  const setId = send('createSet', { name: '' });
  expect(setId).toBe(1);
  send('renameSet', { setId, name: '  ' });
  send('copySet', { setId });
  send('renameSet', { setId, name: '夜' });
  send('setFavorite', { setId });
  expect(names()).toEqual([
    ['夜', 1],
    ['新しいセット のコピー', 0],
  ]);
  send('setFavorite', { setId });
  expect(new Map(names() as [string, number][]).get('夜')).toBe(0);
  // The overlays show nothing of it.
  expect([told.pages.mock.calls.length, told.overlays.mock.calls.length]).toEqual([6, 0]);
});

test('rules keep their files outside of the database, and their order is the page’s', () => {
  const setId = send('createSet', { name: '夜' });
  const save = (action: object) => send('saveAction', { username: 'me', action });
  save({ setId, name: 'A', triggerType: 'follow', actionImage: 'data:,x', audio: { file: 'data:,y', volume: 0 } });
  save({ setId, name: 'B' });
  save({ name: 'without a set' });
  save({ setId: 99, name: 'in a strange set' });
  send('reorderActions', { orderedIds: [2, 1] });
  send('reorderActions', { orderedIds: 'x' });
  const rules = db.getActionsForSet(1);
  expect(rules.map(({ name }) => name)).toEqual(['B', 'A']);
  expect(rules[1]).toMatchObject({ actionImage: 'kept data:,x', audio: { file: 'kept data:,y', volume: 0 } });
  expect(told.overlays).toHaveBeenCalledTimes(3);
  send('deleteActionById', { actionId: 1 });
  expect(db.getActionsForSet(1)).toHaveLength(1);

  // A copy rests like its source; a rule that is there keeps its switch.
  const { id, ...source } = { ...db.getActionById(2), enabled: false };
  save({ ...source, name: 'copy of B', insertAfterId: id });
  save({ ...source, id });
  expect(db.getActionsForSet(1).map(({ name, enabled }) => [name, enabled])).toEqual([
    ['B', true],
    ['copy of B', false],
  ]);
});

test('flags and roulettes change, and what names none changes nothing', () => {
  const setId = send('createSet', { name: '夜' });
  expect([send('createFlag', { name: 'お助け', color: '#ABCDEF' }), send('createFlag', { name: 'x' })]).toEqual([1, 2]);
  send('updateFlag', { id: 2, name: 'おじゃま', color: 'red' });
  send('reorderFlags', { orderedIds: [2, 1] });
  send('reorderFlags');
  expect(db.getFlags()).toMatchObject([
    { name: 'おじゃま', color: '#c0392b' },
    { name: 'お助け', color: '#abcdef' },
  ]);
  send('saveAction', { action: { setId, flagId: 1 } });
  send('deleteFlag', { id: 1 });
  expect([db.getFlags().length, db.getActionsForSet(1)[0]?.flagId]).toEqual([1, null]);

  for (const strange of [undefined, 'x', 1.5, 99]) expect(send('createRoulette', { setId: strange })).toBeUndefined();
  const id = send('createRoulette', { setId, name: '', color: '' });
  const rouletteId = id as number;
  send('updateRoulette', { id, name: 'A', gifts: ['Rose', ' Rose ', 5, 'Lion'] });
  send('updateRoulette', { id, name: 'B' });
  send('updateRoulette', { id: 99, gifts: ['Rose'] });
  send('setGiftRouletteTag', { rouletteId, giftName: ' Galaxy ', on: true });
  send('setGiftRouletteTag', { rouletteId, giftName: 'Rose', on: false });
  send('setGiftRouletteTag', { rouletteId: 99, giftName: 'Rose', on: true });
  expect([db.getRouletteById(rouletteId)?.name, db.getRouletteGifts(rouletteId)]).toEqual(['B', ['Lion', 'Galaxy']]);
  send('deleteRoulette', { id });
  expect(db.getRoulettesForSet(1)).toEqual([]);
});
