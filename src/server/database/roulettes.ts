import { normalizeRouletteItems, rouletteDisplayOf, rouletteModeOf } from '../../rules/matching/trigger-match.ts';
import type { Roulette } from '../../rules/records.ts';
import { cutText, textOf } from '../../rules/text.ts';
import { asList } from '../../rules/values.ts';
import type { Actions } from './actions.ts';
import type { Connection } from './connection.ts';
import { normalizeFlagColor } from './flags.ts';

/** The roulettes of the sets, which roulette steps spin. Deleted ones are not found. */
export interface Roulettes {
  getRoulettesForSet(setId: number): Roulette[];
  getRouletteById(id: number): Roulette | null;
  /** In the order in which they were added. */
  getRouletteGifts(id: number): string[];
  /** A roulette that spins gifts and has none yet. Throws when there is no such set. */
  createRoulette(setId: number, name: unknown, color: unknown): number;
  updateRoulette(id: number, name: unknown, color: unknown): void;
  setRouletteItems(id: number, mode: unknown, display: unknown, items: unknown): void;
  reorderRoulettes(orderedIds: unknown): void;
  deleteRoulette(id: number): void;
  addRouletteGift(id: number, giftName: unknown): void;
  removeRouletteGift(id: number, giftName: unknown): void;
  /** Replaces them all and gives their number. */
  setRouletteGifts(id: number, giftNames: unknown): number;
  /** The set's first roulette. A set without one gets one that holds the gifts of its rules. */
  getOrCreateDefaultRoulette(setId: number): Roulette;
}

interface RouletteRow {
  id: number;
  set_id: number;
  name: string;
  color: string;
  spin_seconds: number;
  sort_order: number;
  remote_id: string | null;
  mode: string;
  display: string;
  items_json: string;
}

const DEFAULT_NAME = 'ルーレット';
export const ROULETTE_DEFAULT_COLOR = '#e74c3c';

export function createRoulettes(connection: Connection, { getActionsForSet }: Actions): Roulettes {
  const forSet = connection.prepare<[number], RouletteRow>(
    'SELECT * FROM roulettes WHERE set_id = ? AND deleted_at IS NULL ORDER BY sort_order, id',
  );
  const byId = connection.prepare<[number], RouletteRow>('SELECT * FROM roulettes WHERE id = ? AND deleted_at IS NULL');
  const append = connection.prepare<{ setId: number; name: string; color: string }>(
    `INSERT INTO roulettes (set_id, name, color, sort_order)
     SELECT @setId, @name, @color, coalesce(max(sort_order), 0) + 1
     FROM roulettes WHERE set_id = @setId AND deleted_at IS NULL`,
  );
  const update = connection.prepare<[string, string, number]>('UPDATE roulettes SET name = ?, color = ? WHERE id = ?');
  const setItems = connection.prepare<[string, string, string, number]>(
    'UPDATE roulettes SET mode = ?, display = ?, items_json = ? WHERE id = ?',
  );
  const setOrder = connection.prepare<[number, number]>('UPDATE roulettes SET sort_order = ? WHERE id = ?');
  const softDelete = connection.prepare<[number]>(
    "UPDATE roulettes SET deleted_at = datetime('now','localtime') WHERE id = ?",
  );
  const gifts = connection
    .prepare<[number], string>('SELECT gift_name FROM roulette_gifts WHERE roulette_id = ? ORDER BY id')
    .pluck();
  const addGift = connection.prepare<[number, string]>(
    'INSERT INTO roulette_gifts (roulette_id, gift_name) VALUES (?, ?) ON CONFLICT DO NOTHING',
  );
  const removeGift = connection.prepare<[number, string]>(
    'DELETE FROM roulette_gifts WHERE roulette_id = ? AND gift_name = ?',
  );
  const removeGifts = connection.prepare<[number]>('DELETE FROM roulette_gifts WHERE roulette_id = ?');

  const roulettes: Roulettes = {
    getRoulettesForSet: (setId) => forSet.all(setId).map(parseRoulette),
    getRouletteById(id) {
      const row = byId.get(id);
      return row ? parseRoulette(row) : null;
    },
    getRouletteGifts: (id) => gifts.all(id),
    createRoulette(setId, name, color) {
      const columns = { setId, name: rouletteName(name), color: normalizeFlagColor(color) };
      return Number(append.run(columns).lastInsertRowid);
    },
    updateRoulette(id, name, color) {
      update.run(rouletteName(name), normalizeFlagColor(color), id);
    },
    setRouletteItems(id, mode, display, items) {
      setItems.run(rouletteModeOf(mode), rouletteDisplayOf(display), JSON.stringify(normalizeRouletteItems(items)), id);
    },
    reorderRoulettes: connection.transaction((orderedIds) => {
      for (const [place, id] of asList(orderedIds).entries()) setOrder.run(place + 1, Number(id));
    }),
    deleteRoulette(id) {
      softDelete.run(id);
    },
    addRouletteGift(id, giftName) {
      const name = textOf(giftName ?? '').trim();
      if (id && name) addGift.run(id, name);
    },
    removeRouletteGift(id, giftName) {
      removeGift.run(id, textOf(giftName ?? '').trim());
    },
    setRouletteGifts: connection.transaction((id, giftNames) => {
      const texts = asList(giftNames).map((name) => (typeof name === 'string' ? name.trim() : ''));
      const names = new Set(texts.filter(Boolean));
      removeGifts.run(id);
      for (const name of names) addGift.run(id, name);
      return names.size;
    }),
    getOrCreateDefaultRoulette: connection.transaction((setId) => {
      const [first] = roulettes.getRoulettesForSet(setId);
      if (first) return first;
      const giftRules = getActionsForSet(setId).filter(({ triggerType }) => triggerType === 'gift');
      const id = roulettes.createRoulette(setId, DEFAULT_NAME, ROULETTE_DEFAULT_COLOR);
      roulettes.setRouletteGifts(
        id,
        giftRules.map(({ triggerData }) => triggerData.giftName),
      );
      return roulettes.getRouletteById(id) as Roulette;
    }),
  };
  return roulettes;
}

function parseRoulette(row: RouletteRow): Roulette {
  return {
    id: row.id,
    setId: row.set_id,
    name: row.name,
    color: row.color || ROULETTE_DEFAULT_COLOR,
    spinSeconds: row.spin_seconds,
    sortOrder: row.sort_order,
    remoteId: row.remote_id || null,
    mode: rouletteModeOf(row.mode),
    display: rouletteDisplayOf(row.display),
    items: normalizeRouletteItems(row.items_json),
  };
}

function rouletteName(name: unknown): string {
  return cutText(textOf(name || DEFAULT_NAME), 60);
}
