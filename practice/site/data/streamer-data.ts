import { existsSync, readFileSync } from 'node:fs';
import type { Express } from 'express';
import { replaceFile } from '../../../src/common/write-file.ts';
import { DECLARATIONS, MULTIPLAYER } from '../games/browser-games/declarations.ts';
import { firstEvening } from './first-evening.ts';

/**
 * What the streamer has built on the member site: one store for its pages, for the editor and for the program's pull.
 * Every edit gets the next revision, and the program asks for what came after the last one that it has seen.
 */
export interface StreamerData {
  /** Adds the row, or changes the given fields of the row with the same id. */
  save(table: SiteTable, row: SiteRow): void;
  /** What is gone travels as a mark, or the program would never learn of it. */
  remove(table: SiteTable, row: SiteRow): void;
  /** The rows that are not gone. */
  rows(table: SiteTable): SiteRow[];
  /** An id that no row of the table has ever had. */
  newId(table: SiteTable): number;
  /** A part of the account that is no table. */
  account(part: AccountPart): SiteRow;
  /** Replaces the whole part. */
  saveAccount(part: AccountPart, fields: SiteRow): void;
  /** These two are sent with every answer. */
  features: SiteRow;
  effects: SiteRow[];
  /** The answer to a pull. */
  changesSince(revision: number): SiteRow;
  /** Nothing was kept of an earlier run. */
  isNew: boolean;
  /** Writes everything down for the next run, where the site has a file. */
  keep(): void;
}

export type SiteRow = Record<string, unknown>;
export type SiteTable = 'sets' | 'overlay_settings' | 'flags' | 'roulettes' | 'actions' | 'my_screen';
export type AccountPart =
  | 'my_screen_active'
  | 'account_ranking'
  | 'profile'
  | 'youtube'
  | 'viewers'
  | 'tts'
  | 'overlay_cards'
  | 'editor_prefs'
  | 'store'
  | 'browser_games'
  | 'counter'
  | 'switchbot'
  | 'inbox'
  | 'chat'
  | 'consent'
  | 'request_vote'
  | 'open_set';

export function mountPull(app: Express, data: StreamerData): void {
  app.get('/api/sync/pull', ({ query }, response) => {
    response.json(data.changesSince(Number(query.since)));
  });
}

/** `file`: where the data outlive a run. `begin` puts in what a new streamer has. */
export function createStreamerData(file?: string, begin = firstEvening): StreamerData {
  const kept = file && existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : null;
  // The program remembers its last revision, and without a file this site forgets all of them when it ends: by the
  // clock, a new run is always ahead of the earlier ones.
  let revision = Math.max(Date.now(), kept?.revision ?? 0);
  const tables: Partial<Record<SiteTable, Record<string, SiteRow>>> = kept?.tables ?? {};
  const account: Partial<Record<AccountPart, { rev: number; fields: SiteRow }>> = kept?.account ?? {};

  const data: StreamerData = {
    save(table, row) {
      tables[table] ??= {};
      // A set's slots and the account's screens have a number in place of an id.
      const key = String(row.id ?? `${row.set_id ?? ''}:${row.slot}`);
      tables[table][key] = { ...tables[table][key], deleted_at: null, ...row, rev: ++revision };
    },
    remove(table, row) {
      data.save(table, { ...row, deleted_at: new Date().toISOString() });
    },
    rows: (table) => Object.values(tables[table] ?? {}).filter(({ deleted_at }) => deleted_at === null),
    newId: (table) => Math.max(0, ...Object.values(tables[table] ?? {}).map(({ id }) => Number(id))) + 1,
    account: (part) => account[part]?.fields ?? {},
    saveAccount(part, fields) {
      account[part] = { rev: ++revision, fields };
    },
    features: {
      ...{ youtube: true, kick: true, twitch: true, effects: true, pavlok: true },
      ...{ mobileTab: true, webGames: Object.keys(DECLARATIONS).filter((game) => game !== MULTIPLAYER) },
      ...kept?.features,
    },
    effects: kept?.effects ?? [],
    changesSince(since) {
      const changes: SiteRow = { cursor: revision, features: data.features, effects: data.effects };
      for (const [table, rows] of Object.entries(tables)) {
        changes[table] = Object.values(rows).filter(({ rev }) => Number(rev) > since);
      }
      for (const [part, { rev, fields }] of Object.entries(account)) if (rev > since) changes[part] = fields;
      return changes;
    },
    isNew: !kept,
    keep() {
      const { features, effects } = data;
      if (file) replaceFile(file, JSON.stringify({ revision, tables, account, features, effects }));
    },
  };
  if (data.isNew) begin(data);
  return data;
}
