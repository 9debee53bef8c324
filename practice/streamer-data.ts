import type { Express } from 'express';
import { firstEvening } from './first-evening.ts';

/**
 * What the streamer has built on the member site. Every edit gets the next revision, and the program asks for what came
 * after the last one that it has seen.
 */
export interface StreamerData {
  /** Adds the row, or changes the given fields of the row with the same id. */
  save(table: SiteTable, row: SiteRow): void;
  /** What is gone travels as a mark, or the program would never learn of it. */
  remove(table: SiteTable, row: SiteRow): void;
  /** Replaces a part of the account that is no table. */
  saveAccount(part: AccountPart, fields: SiteRow): void;
  /** These two are sent with every answer. */
  features: SiteRow;
  effects: SiteRow[];
  /** The answer to a pull. */
  changesSince(revision: number): SiteRow;
}

export type SiteRow = Record<string, unknown>;
export type SiteTable = 'sets' | 'overlay_settings' | 'flags' | 'roulettes' | 'actions' | 'my_screen';
export type AccountPart = 'my_screen_active' | 'account_ranking' | 'profile';

export function mountPull(app: Express, data: StreamerData): void {
  app.get('/api/sync/pull', ({ query }, response) => {
    response.json(data.changesSince(Number(query.since)));
  });
}

export function createStreamerData(): StreamerData {
  // The program remembers its last revision, and this site forgets all of them when it ends: by the clock, a new run is
  // always ahead of the earlier ones.
  let revision = Date.now();
  const tables = new Map<SiteTable, Map<string, SiteRow>>();
  const account = new Map<AccountPart, { rev: number; fields: SiteRow }>();

  const data: StreamerData = {
    save(table, row) {
      const rows = tables.get(table) ?? new Map<string, SiteRow>();
      tables.set(table, rows);
      // A set's slots and the account's screens have a number in place of an id.
      const key = String(row.id ?? `${row.set_id ?? ''}:${row.slot}`);
      rows.set(key, { ...rows.get(key), deleted_at: null, ...row, rev: ++revision });
    },
    remove(table, row) {
      data.save(table, { ...row, deleted_at: new Date().toISOString() });
    },
    saveAccount(part, fields) {
      account.set(part, { rev: ++revision, fields });
    },
    features: { youtube: true, kick: true, twitch: true, effects: true },
    effects: [],
    changesSince(since) {
      const changes: SiteRow = { cursor: revision, features: data.features, effects: data.effects };
      for (const [table, rows] of tables) changes[table] = [...rows.values()].filter(({ rev }) => Number(rev) > since);
      for (const [part, { rev, fields }] of account) if (rev > since) changes[part] = fields;
      return changes;
    },
  };
  firstEvening(data);
  return data;
}
