import { textOf } from '../../rules/text.ts';
import type { Connection } from './connection.ts';

/** Between the ids of this file and those of the member site, which owns most rows. A row without one exists only here. */
export interface RemoteIds {
  overlayRemoteKey: typeof overlayRemoteKey;
  /** Rows as stored. Deleted ones too: a caller tells a row that the site deleted from one that hasn't arrived yet. */
  findSetByRemoteId(id: unknown): RemoteRow | null;
  /**
   * The id here of a set that the site has just made. Before it arrives, a row without a revision waits for it as if it
   * were deleted: so it comes with what only this machine knows of it, however late. Null without an id.
   */
  awaitSet(id: unknown): number | null;
  /** It was asked for so, and hasn't arrived yet. */
  isAwaited(id: number): boolean;
  findActionByRemoteId(id: unknown): RemoteSetPart | null;
  findOverlayProfileByRemoteId(key: unknown): RemoteSetPart | null;
  /** Of a deleted set too. */
  getLocalSetRemoteId(id: number): string | null;
  getLocalFlagRemoteId(id: number): string | null;
}

/** The columns that the synchronised tables share. */
export interface RemoteRow {
  id: number;
  name: string;
  remote_id: string;
  rev: number | null;
  deleted_at: string | null;
}

export interface RemoteSetPart extends RemoteRow {
  set_id: number;
}

/**
 * The one text form in which the member site's ids are stored and compared. A number that was once stored as floating
 * point reads "2.0" and would never match the site's "2": its children would silently lose their set.
 */
export function canonicalRemoteId(id: unknown): string | null {
  if (id === null || id === undefined) return null;
  return textOf(id).replace(/^(-?\d+)\.0+$/, '$1');
}

/** The site has no ids for a set's overlay slots: it names them by set and slot number. */
export function overlayRemoteKey(remoteSetId: unknown, slot: unknown): string | null {
  const [set, number] = [canonicalRemoteId(remoteSetId), canonicalRemoteId(slot)];
  return set === null || number === null ? null : `${set}:${number}`;
}

export function createRemoteIds(connection: Connection): RemoteIds {
  const finder = <Row extends RemoteRow>(table: 'sets' | 'actions' | 'overlay_profiles') => {
    const find = connection.prepare<[string], Row>(`SELECT * FROM ${table} WHERE remote_id = ?`);
    return (id: unknown) => (id ? (find.get(String(id)) ?? null) : null);
  };
  const findSetByRemoteId = finder('sets');
  const addAwaited = connection.prepare<[string]>(
    "INSERT INTO sets (name, remote_id, deleted_at) VALUES ('', ?, datetime('now','localtime'))",
  );
  const awaited = connection
    .prepare<[number]>(
      'SELECT 1 FROM sets WHERE id = ? AND remote_id IS NOT NULL AND rev IS NULL AND deleted_at IS NOT NULL',
    )
    .pluck();
  const ofSet = connection.prepare<[number], string | null>('SELECT remote_id FROM sets WHERE id = ?').pluck();
  const ofFlag = connection
    .prepare<[number], string | null>('SELECT remote_id FROM flags WHERE id = ? AND deleted_at IS NULL')
    .pluck();
  return {
    overlayRemoteKey,
    findSetByRemoteId,
    awaitSet(id) {
      const siteId = canonicalRemoteId(id);
      if (!siteId) return null;
      return findSetByRemoteId(siteId)?.id ?? Number(addAwaited.run(siteId).lastInsertRowid);
    },
    isAwaited: (id) => awaited.get(id) !== undefined,
    findActionByRemoteId: finder<RemoteSetPart>('actions'),
    findOverlayProfileByRemoteId: finder<RemoteSetPart>('overlay_profiles'),
    getLocalSetRemoteId: (id) => canonicalRemoteId(ofSet.get(id)),
    getLocalFlagRemoteId: (id) => canonicalRemoteId(ofFlag.get(id)),
  };
}
