import { errorText } from '../../common/error-text.ts';
import { asList, asRecord, isRecord, numberOr } from '../../rules/values.ts';
import { type Connection, isDiskFault } from './connection.ts';
import type { FlagFinder } from './flags.ts';
import type { OverlayProfiles } from './overlay-profiles.ts';
import { canonicalRemoteId, overlayRemoteKey } from './remote-ids.ts';
import type { Roulettes } from './roulettes.ts';
import { type AccountParts, storeFeatures, storeProfile, storeScreensAndRankings } from './sync-account.ts';
import {
  type ActionReferences,
  actionColumns,
  type Columns,
  deletionTime,
  flagColumns,
  leadingInteger,
  overlayColumns,
  rouletteColumns,
  rouletteGiftNames,
  type SiteRow,
  setColumns,
} from './sync-rows.ts';

/** Takes the member site's changes in. The site is the master: what arrives wins, whatever was stored. */
export interface SyncApply {
  /**
   * Stores the answer to a pull: all of it or, when this throws, nothing. A row that can't be stored is left out and
   * counted, and `warn` is told why.
   */
  applySyncPull(answer: unknown, warn: (message: string) => void): SyncApplyCounts;
  /** The revision up to which the site's changes are here; 0 asks for everything. */
  getSyncCursor(): number;
  setSyncCursor(cursor: unknown): void;
}

export interface SyncApplyCounts {
  setsUpserted: number;
  overlaysUpserted: number;
  flagsUpserted: number;
  roulettesUpserted: number;
  actionsUpserted: number;
  /** With the looks of the rankings and the profile. */
  myScreenUpserted: number;
  deleted: number;
  skipped: number;
  /** The lowest revision among the rows that may fit when they come again. */
  retryFromRev?: number;
  /** Ids here, of the sets that this pull has deleted. */
  deletedSetLocalIds?: number[];
}

type Parts = AccountParts &
  FlagFinder &
  Pick<OverlayProfiles, 'setActiveOverlayProfileId'> &
  Pick<Roulettes, 'setRouletteGifts'>;

/** "never": without an id, or the end of a row that was never here. "later": its set hasn't arrived yet. */
type Outcome = 'stored' | 'deleted' | 'never' | 'later';
type RowCounter = Exclude<keyof SyncApplyCounts, 'retryFromRev' | 'deletedSetLocalIds'>;

export function createSyncApply(connection: Connection, db: Parts, memberSite: string): SyncApply {
  const noReferences = { rouletteId: () => null, flagId: () => null, memberSite };
  const sets = siteTable(connection, 'sets', setColumns({}));
  const overlays = siteTable(connection, 'overlay_profiles', { set_id: 0, ...overlayColumns({}) });
  const flags = siteTable(connection, 'flags', flagColumns({}));
  const roulettes = siteTable(connection, 'roulettes', { set_id: 0, ...rouletteColumns({}) });
  const actions = siteTable(connection, 'actions', { set_id: 0, ...actionColumns({}, noReferences) });

  const findStreamer = connection
    .prepare<[], number>(
      `SELECT coalesce((SELECT min(streamer_id) FROM account_overlay_settings),
                       (SELECT min(id) FROM streamer_accounts))`,
    )
    .pluck();
  /** Whose the account-wide looks and the profile are. */
  const _localStreamerIdForSync = () => findStreamer.get() ?? 1;

  /** For a step that writes more than once. A single statement undoes itself, and thousands of them need the speed. */
  const savepoint = connection.transaction((step: () => unknown) => step());
  const undoable = <Result>(step: () => Result) => savepoint(step) as Result;

  function apply(answer: SiteRow, warn: (message: string) => void): SyncApplyCounts {
    const counts: SyncApplyCounts = {
      setsUpserted: 0,
      overlaysUpserted: 0,
      flagsUpserted: 0,
      roulettesUpserted: 0,
      actionsUpserted: 0,
      myScreenUpserted: 0,
      deleted: 0,
      skipped: 0,
    };

    /** Gives null for a step that fails; the others go on. */
    function attempt<Result>(label: string, step: () => Result): Result | null {
      try {
        return step();
      } catch (error) {
        // To go on would leave half a pull, and to skip the row would lose it in the end.
        if (isDiskFault(connection, error)) throw error;
        warn(`${label}適用スキップ: ${errorText(error)}`);
        return null;
      }
    }
    function eachRow(label: string, rows: unknown, counter: RowCounter, store: (row: SiteRow) => Outcome) {
      for (const row of asList(rows).map(asRecord)) {
        const outcome = attempt(label, () => store(row)) ?? 'later';
        if (outcome === 'stored') counts[counter]++;
        else if (outcome === 'deleted') counts.deleted++;
        else counts.skipped++;
        const rev = numberOr(row.rev, 0);
        if (outcome === 'later' && rev > 0) counts.retryFromRev = Math.min(rev, counts.retryFromRev ?? rev);
      }
    }
    const inItsSet = (row: SiteRow, store: (setId: number) => Outcome): Outcome => {
      const setId = setIdOf(row.set_id);
      // What is deleted was in a deleted set, which won't come.
      return setId === null ? (deletionTime(row) ? 'never' : 'later') : store(setId);
    };

    // Parents come before their children, and what rules refer to before the rules.
    const setsHere = new Map<number, { wasLive: boolean; isDeleted: boolean }>();
    const liveSlots = new Map<number, string | null>();
    eachRow('set', answer.sets, 'setsUpserted', (row) => {
      const saved = sets.save(siteIdOf(row), setColumns(row));
      if (!saved) return 'never';
      const { id, wasLive, isDeleted } = saved;
      setsHere.set(id, { wasLive: setsHere.get(id)?.wasLive ?? wasLive, isDeleted });
      if (row.active_overlay_slot != null) liveSlots.set(id, overlayRemoteKey(siteIdOf(row), row.active_overlay_slot));
      return outcomeOf(saved);
    });
    const setIdOf = idFinder(sets);

    eachRow('overlay', bySlot(answer.overlay_settings), 'overlaysUpserted', (row) => {
      if (row.set_id == null) return 'never';
      const key = overlayRemoteKey(row.set_id, row.slot ?? 0);
      return inItsSet(row, (set_id) => outcomeOf(overlays.save(key, { set_id, ...overlayColumns(row) })));
    });
    // Another slot goes live by a change of the set alone, so the slot itself may have come long ago.
    for (const [setId, key] of liveSlots) {
      const slot = key === null ? undefined : overlays.find(key);
      if (slot && slot.deleted_at === null) db.setActiveOverlayProfileId(setId, slot.id);
    }

    eachRow('flag', answer.flags, 'flagsUpserted', (row) => outcomeOf(flags.save(siteIdOf(row), flagColumns(row))));
    const flagIdOf = idFinder(flags);

    eachRow('roulette', answer.roulettes, 'roulettesUpserted', (row) => {
      const siteId = siteIdOf(row);
      if (!siteId) return 'never';
      return inItsSet(row, (set_id) =>
        undoable(() => {
          const saved = roulettes.save(siteId, { set_id, ...rouletteColumns(row) });
          if (saved) db.setRouletteGifts(saved.id, saved.isDeleted ? [] : rouletteGiftNames(row));
          return outcomeOf(saved);
        }),
      );
    });
    const references: ActionReferences = {
      rouletteId: idFinder(roulettes),
      // A flag made for a rule that then fails stays: the rule finds it when it comes again.
      flagId: ({ id, name, color }) => flagIdOf(id) ?? db.findOrCreateFlagByName(name, color),
      memberSite,
    };

    eachRow('action', answer.actions, 'actionsUpserted', (row) => {
      const siteId = siteIdOf(row);
      if (!siteId) return 'never';
      return inItsSet(row, (set_id) => outcomeOf(actions.save(siteId, { set_id, ...actionColumns(row, references) })));
    });

    const streamerId = _localStreamerIdForSync();
    const { profile, features, effects } = answer;
    const accountParts = [
      attempt('account-overlay', () => storeScreensAndRankings(db, streamerId, answer)),
      isRecord(profile) ? attempt('profile', () => undoable(() => storeProfile(db, streamerId, profile))) : 0,
    ];
    for (const changes of accountParts) {
      if (changes === null) counts.skipped++;
      else counts.myScreenUpserted += changes;
    }
    if (isRecord(features)) attempt('features', () => undoable(() => storeFeatures(db, features)));
    if (Array.isArray(effects)) attempt('effects', () => db.setSetting('live_effects', JSON.stringify(effects)));

    const deletedSets = [...setsHere].filter(([, { wasLive, isDeleted }]) => wasLive && isDeleted);
    if (deletedSets.length > 0) counts.deletedSetLocalIds = deletedSets.map(([id]) => id);
    return counts;
  }

  const applyWhole = connection.transaction(apply);
  return {
    applySyncPull: (answer, warn) => applyWhole.immediate(asRecord(answer), warn),
    getSyncCursor: () => leadingInteger(db.getSetting('sync_cursor')),
    setSyncCursor(cursor) {
      db.setSetting('sync_cursor', leadingInteger(cursor));
    },
  };
}

function siteIdOf(row: SiteRow): string | null {
  return canonicalRemoteId(row.id ?? row.remote_id);
}

/** The position of a slot here is the order in which its set's slots were stored, so they must arrive in order. */
function bySlot(rows: unknown): unknown[] {
  const slotOf = (row: unknown) => numberOr(asRecord(row).slot, 0);
  return [...asList(rows)].sort((a, b) => slotOf(a) - slotOf(b));
}

interface SiteTable {
  find(siteId: string): { id: number; deleted_at: string | null } | undefined;
  /** Null, and nothing stored, without an id and for the end of a row that was never here. */
  save(siteId: string | null, columns: Columns): SavedRow | null;
}

interface SavedRow {
  id: number;
  /** It was there before the save. */
  wasLive: boolean;
  /** The site has deleted it. */
  isDeleted: boolean;
}

/** A table whose rows the site owns. `example` has the columns that are stored, in their order. */
function siteTable(connection: Connection, table: string, example: Columns): SiteTable {
  const columns = Object.keys(example);
  // A set that comes without its time keeps the stored one.
  const write = (absent: string) => (column: string) => (column === 'updated_at' ? `coalesce(?, ${absent})` : '?');
  const onInsert = columns.map(write("datetime('now','localtime')"));
  const onUpdate = columns.map((column) => `${column} = ${write(column)(column)}`);
  const find = connection.prepare<[string], { id: number; deleted_at: string | null }>(
    `SELECT id, deleted_at FROM ${table} WHERE remote_id = ?`,
  );
  const insert = connection.prepare(`INSERT INTO ${table} (${columns}, remote_id) VALUES (${onInsert}, ?)`);
  const update = connection.prepare(`UPDATE ${table} SET ${onUpdate} WHERE id = ?`);
  return {
    find: (siteId) => find.get(siteId),
    save(siteId, row) {
      if (!siteId) return null;
      const isDeleted = row.deleted_at !== null;
      const stored = find.get(siteId);
      if (stored) {
        update.run(Object.values(row), stored.id);
        return { id: stored.id, wasLive: stored.deleted_at === null, isDeleted };
      }
      if (isDeleted) return null;
      const { lastInsertRowid } = insert.run(Object.values(row), siteId);
      return { id: Number(lastInsertRowid), wasLive: false, isDeleted };
    },
  };
}

function outcomeOf(saved: SavedRow | null): Outcome {
  return saved ? (saved.isDeleted ? 'deleted' : 'stored') : 'never';
}

/** From the site's id to the id here. Many rows name the same set, flag or roulette: each is looked up once. */
function idFinder(table: SiteTable) {
  const found = new Map<string, number | null>();
  return (siteId: unknown): number | null => {
    const key = canonicalRemoteId(siteId);
    if (!key) return null;
    let id = found.get(key);
    if (id === undefined) {
      id = table.find(key)?.id ?? null;
      found.set(key, id);
    }
    return id;
  };
}
