import { DEFAULT_OVERLAY_SETTINGS, normalizeSetSettings } from '../../rules/overlay/overlay-settings.ts';
import type { OverlayProfile } from '../../rules/records.ts';
import { cutText, textOf } from '../../rules/text.ts';
import { type LanguageChoice, translated } from '../lib/translated.ts';
import { parseRecord } from './columns.ts';
import type { Connection } from './connection.ts';
import type { SetRows } from './set-rows.ts';
import type { Settings } from './settings.ts';

/** The slots of a set, each with its own looks of the gift list and the smart bar. Overlays show the active one. */
export interface OverlayProfiles {
  OVERLAY_PROFILE_LIMIT: number;
  DEFAULT_OVERLAY_SETTINGS: typeof DEFAULT_OVERLAY_SETTINGS;
  normalizeOverlaySettings: typeof normalizeSetSettings;
  /** Oldest first: the position in this list is the slot. */
  getOverlayProfiles(setId: number): OverlayProfile[];
  getOverlayProfileById(id: number): OverlayProfile | null;
  /** As stored, so with settings that have since moved elsewhere. Null when there is no such profile. */
  getOverlayProfileRawSettings(id: number): Readonly<Record<string, unknown>> | null;
  countOverlayProfiles(setId: number): number;
  /** Gives the new id, or null when the set is full. */
  createOverlayProfile(setId: number, name: unknown, settings: unknown): number | null;
  updateOverlayProfile(id: number, setId: number, name: unknown, settings: unknown): void;
  /** The set may go on naming it as active: who deletes the active profile chooses another. */
  deleteOverlayProfile(id: number, setId: number): void;
  /** Fills a set that has no profiles, and makes the first one active. */
  createDefaultOverlayProfiles(setId: number, settings?: unknown): void;
  /** May name a profile that is gone. */
  getActiveOverlayProfileId(setId: number): number | null;
  setActiveOverlayProfileId(setId: number, id: number | null): void;
}

export const OVERLAY_PROFILE_LIMIT = 5;
const NAME_MAX = 60;

interface ProfileRow {
  id: number;
  set_id: number;
  name: string;
  settings: string;
  created_at: string;
}

export function createOverlayProfiles(
  connection: Connection,
  { touchSet }: SetRows,
  settings: Settings,
  language: LanguageChoice,
): OverlayProfiles {
  const forSet = connection.prepare<[number], ProfileRow>(
    'SELECT * FROM overlay_profiles WHERE set_id = ? AND deleted_at IS NULL ORDER BY created_at, id',
  );
  const byId = connection.prepare<[number], ProfileRow>(
    'SELECT * FROM overlay_profiles WHERE id = ? AND deleted_at IS NULL',
  );
  const count = connection
    .prepare<[number], number>('SELECT count(*) FROM overlay_profiles WHERE set_id = ? AND deleted_at IS NULL')
    .pluck();
  const insert = connection.prepare<[number, string, string]>(
    'INSERT INTO overlay_profiles (set_id, name, settings) VALUES (?, ?, ?)',
  );
  const update = connection.prepare<[string, string, number, number]>(
    'UPDATE overlay_profiles SET name = ?, settings = ? WHERE id = ? AND set_id = ?',
  );
  const softDelete = connection.prepare<[number, number]>(
    "UPDATE overlay_profiles SET deleted_at = datetime('now','localtime') WHERE id = ? AND set_id = ?",
  );
  const active = connection
    .prepare<[number], number | null>('SELECT active_overlay_profile_id FROM sets WHERE id = ?')
    .pluck();
  const setActive = connection.prepare<[number | null, number]>(
    'UPDATE sets SET active_overlay_profile_id = ? WHERE id = ?',
  );

  const add = (setId: number, name: unknown, looks: unknown) =>
    Number(insert.run(setId, profileName(name), storedForm(looks)).lastInsertRowid);

  const profiles: OverlayProfiles = {
    OVERLAY_PROFILE_LIMIT,
    DEFAULT_OVERLAY_SETTINGS,
    normalizeOverlaySettings: normalizeSetSettings,
    getOverlayProfiles: (setId) => forSet.all(setId).map(parseOverlayProfile),
    getOverlayProfileById(id) {
      const row = byId.get(id);
      return row ? parseOverlayProfile(row) : null;
    },
    getOverlayProfileRawSettings(id) {
      const row = byId.get(id);
      return row ? parseRecord(row.settings) : null;
    },
    countOverlayProfiles: (setId) => count.get(setId) ?? 0,
    createOverlayProfile(setId, name, looks) {
      if (profiles.countOverlayProfiles(setId) >= OVERLAY_PROFILE_LIMIT) return null;
      return add(setId, name || translated(language, '新しいプロファイル'), looks);
    },
    updateOverlayProfile: connection.transaction((id, setId, name, looks) => {
      update.run(profileName(name), storedForm(looks), id, setId);
      touchSet(setId);
    }),
    deleteOverlayProfile(id, setId) {
      softDelete.run(id, setId);
    },
    createDefaultOverlayProfiles: connection.transaction((setId, looks = DEFAULT_OVERLAY_SETTINGS) => {
      const ids = Array.from({ length: OVERLAY_PROFILE_LIMIT }, (_, slot) =>
        add(setId, translated(language, '枠{num}', { num: slot + 1 }), looks),
      );
      profiles.setActiveOverlayProfileId(setId, ids[0] ?? null);
    }),
    getActiveOverlayProfileId: (setId) => active.get(setId) || null,
    setActiveOverlayProfileId(setId, id) {
      setActive.run(id || null, setId);
    },
  };
  backfill(connection, settings, profiles);
  return profiles;
}

/** Once in the life of a file: sets from before there were profiles get theirs. One emptied later stays empty. */
function backfill(connection: Connection, settings: Settings, profiles: OverlayProfiles) {
  const done = () => settings.getSetting('overlay_profiles_backfilled') === '1';
  if (done()) return;
  const liveSets = connection.prepare<[], number>('SELECT id FROM sets WHERE deleted_at IS NULL').pluck();
  const fill = connection.transaction(() => {
    // Another server may have started on this file at the same moment.
    if (done()) return;
    for (const setId of liveSets.all()) {
      if (!profiles.countOverlayProfiles(setId)) profiles.createDefaultOverlayProfiles(setId);
    }
    settings.setSetting('overlay_profiles_backfilled', '1');
  });
  try {
    fill.immediate();
  } catch {
    // The next start tries again.
  }
}

function parseOverlayProfile(row: ProfileRow): OverlayProfile {
  return {
    id: row.id,
    setId: row.set_id,
    name: row.name,
    settings: normalizeSetSettings(parseRecord(row.settings)),
    createdAt: row.created_at,
  };
}

function profileName(name: unknown): string {
  return cutText(textOf(name ?? ''), NAME_MAX);
}

function storedForm(looks: unknown): string {
  return JSON.stringify(normalizeSetSettings(looks));
}
