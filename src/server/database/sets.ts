import { errorText } from '../../common/error-text.ts';
import type { StreamerData } from '../../rules/editor/streamer-data.ts';
import type { ActionSet, ActionSetHead, ActionSetServer } from '../../rules/records.ts';
import { textOf } from '../../rules/text.ts';
import { numberOr } from '../../rules/values.ts';
import type { Accounts } from './accounts.ts';
import type { Actions } from './actions.ts';
import { type Connection, isDiskFault } from './connection.ts';
import type { Flags } from './flags.ts';
import type { OverlayProfiles } from './overlay-profiles.ts';
import type { Roulettes } from './roulettes.ts';
import type { SetRow, SetRows } from './set-rows.ts';

/** The streamer's sets. Lists and `getActionSetById` leave out deleted ones and another member's; who writes has asked there first. */
export interface Sets {
  /** Favourites first, then the one edited last. */
  getSetsForUser(userId?: unknown): ActionSet[];
  getAllActionSets(): ActionSetServer[];
  /** Null for a set that is gone: this is how everybody finds out whether a set exists. */
  getActionSetById(setId: number): ActionSetHead | null;
  /** An empty set with its five overlay profiles; gives its id. */
  createActionSet(userId: unknown, name: unknown, presetId?: unknown): number;
  renameActionSet(setId: number, userId: unknown, name: unknown): void;
  toggleSetFavorite(setId: number): void;
  /** With all that is in it. */
  deleteActionSet(setId: number, userId?: unknown): void;
  /** What the account's open pages show; null without such an account. */
  getStreamerData(streamerId: number): StreamerData | null;
  /** As it was stored, or null. */
  getServerSpec(setId: number): unknown;
  setServerSpec(setId: number, spec: unknown): void;
  /** The member site's template that the set came from. */
  getSourceTemplateId(setId: number): number | null;
  setSourceTemplateId(setId: number, templateId: unknown): void;
}

export function createSets(
  connection: Connection,
  rows: SetRows,
  db: Accounts & Actions & Flags & Roulettes & OverlayProfiles,
): Sets {
  const live = connection.prepare<[], SetRow>(
    'SELECT * FROM sets WHERE deleted_at IS NULL AND away_with IS NULL ORDER BY is_favorite DESC, updated_at DESC, id DESC',
  );
  const rename = connection.prepare<[string, number]>(
    "UPDATE sets SET name = ?, updated_at = datetime('now','localtime') WHERE id = ?",
  );
  const toggleFavorite = connection.prepare<[number]>(
    'UPDATE sets SET is_favorite = is_favorite IS NOT 1 WHERE id = ?',
  );
  const setSpec = connection.prepare<[string | null, number]>(
    "UPDATE sets SET server_spec = ?, updated_at = datetime('now','localtime') WHERE id = ?",
  );
  const setSource = connection.prepare<[number | null, number]>('UPDATE sets SET source_template_id = ? WHERE id = ?');
  const softDelete = connection.prepare<[number]>(
    "UPDATE sets SET deleted_at = datetime('now','localtime') WHERE id = ?",
  );
  /** Parts that were deleted earlier keep their time. */
  const partsOf = (table: 'actions' | 'overlay_profiles' | 'roulettes') =>
    connection.prepare<[number]>(
      `UPDATE ${table} SET deleted_at = datetime('now','localtime') WHERE set_id = ? AND deleted_at IS NULL`,
    );
  const deleteActions = partsOf('actions');
  const deleteProfiles = partsOf('overlay_profiles');
  const deleteRoulettes = partsOf('roulettes');

  const sets: Sets = {
    getSetsForUser: () =>
      live.all().map((row) => ({
        id: row.id,
        name: row.name,
        presetId: null,
        ...originOf(row),
        createdAt: row.created_at,
        updatedAt: row.updated_at,
        isFavorite: row.is_favorite,
        actions: db.getActionsForSet(row.id),
        roulettes: db
          .getRoulettesForSet(row.id)
          .map((roulette) => ({ ...roulette, gifts: db.getRouletteGifts(roulette.id) })),
      })),
    getAllActionSets: () =>
      live.all().map((row) => ({
        id: row.id,
        name: row.name,
        userId: null,
        username: null,
        presetId: null,
        presetName: null,
        serverKey: null,
        serverSpec: parseServerSpec(row),
        createdAt: row.created_at,
      })),
    getActionSetById(setId) {
      const row = rows.findSetRow(setId);
      if (!row || row.deleted_at !== null || row.away_with !== null) return null;
      return {
        id: row.id,
        name: row.name,
        userId: null,
        presetId: null,
        ...originOf(row),
        sourceTemplateId: row.source_template_id,
      };
    },
    createActionSet: connection.transaction((_userId, name) => {
      const setId = rows.addSetRow(name);
      db.createDefaultOverlayProfiles(setId);
      return setId;
    }),
    renameActionSet(setId, _userId, name) {
      rename.run(textOf(name ?? ''), setId);
    },
    toggleSetFavorite(setId) {
      toggleFavorite.run(setId);
    },
    deleteActionSet: connection.transaction((setId) => {
      softDelete.run(setId);
      deleteActions.run(setId);
      deleteProfiles.run(setId);
      try {
        deleteRoulettes.run(setId);
      } catch (error) {
        // Roulettes left behind in a deleted set harm nobody.
        if (isDiskFault(connection, error)) throw error;
      }
    }),
    getStreamerData(streamerId) {
      const user = db.getUserByStreamerId(streamerId);
      if (!user) return null;
      const { dbId, username, tiktokId, minecraftUsername } = user;
      return { dbId, username, tiktokId, minecraftUsername, sets: sets.getSetsForUser(), flags: db.getFlags() };
    },
    getServerSpec(setId) {
      const row = rows.findSetRow(setId);
      return row ? parseServerSpec(row) : null;
    },
    setServerSpec(setId, spec) {
      setSpec.run(spec == null ? null : JSON.stringify(spec), setId);
    },
    getSourceTemplateId: (setId) => rows.findSetRow(setId)?.source_template_id ?? null,
    setSourceTemplateId(setId, templateId) {
      const id = numberOr(templateId, null);
      setSource.run(id === null ? null : Math.trunc(id), setId);
    },
  };
  return sets;
}

function originOf(row: SetRow) {
  return {
    templateId: row.template_id || null,
    categoryId: row.category_id || null,
    categoryName: row.category_name || null,
    templateName: row.template_name || null,
    categoryIconUrl: row.category_icon_url || null,
  };
}

function parseServerSpec({ id, server_spec: json }: SetRow): unknown {
  if (!json) return null;
  try {
    return JSON.parse(json);
  } catch (error) {
    console.error(`⚠️ sets.server_spec のparseに失敗しました (set ${id}): ${errorText(error)}`);
    return null;
  }
}
