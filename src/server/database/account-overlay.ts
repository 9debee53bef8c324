import { normalizeAccountOverlaySettings, normalizeRankings } from '../../rules/overlay/account-overlay.ts';
import { MY_SCREEN_SLOTS, normalizeMyScreen, normalizeMyScreens } from '../../rules/overlay/my-screen.ts';
import type { AccountOverlaySettings } from '../../rules/records.ts';
import { parseRecord } from './columns.ts';
import type { Connection } from './connection.ts';

/** The looks of the rankings and the five screens that the streamer lays out, the same for every set. */
export interface AccountOverlay {
  MY_SCREEN_SLOTS: number;
  normalizeAccountOverlaySettings: typeof normalizeAccountOverlaySettings;
  normalizeRankings: typeof normalizeRankings;
  normalizeMyScreen: typeof normalizeMyScreen;
  normalizeMyScreens: typeof normalizeMyScreens;
  /** Always complete. Without an account, or one that has stored nothing, those of the first account that has. */
  getAccountOverlaySettings(streamerId?: number | null): AccountOverlaySettings;
  /** Replaces the whole record and gives it as stored; null, and nothing stored, without an account. */
  setAccountOverlaySettings(streamerId: number | null | undefined, settings: unknown): AccountOverlaySettings | null;
  /** Stores the record for an account that has none yet. */
  seedAccountOverlaySettings(streamerId: number | null, settings: unknown): void;
}

export function createAccountOverlay(connection: Connection): AccountOverlay {
  const read = connection
    .prepare<[number | null], string>(
      'SELECT settings FROM account_overlay_settings ORDER BY streamer_id IS ? DESC, streamer_id LIMIT 1',
    )
    .pluck();
  const write = connection.prepare<[number, string]>(
    `INSERT INTO account_overlay_settings (streamer_id, settings) VALUES (?, ?)
     ON CONFLICT (streamer_id) DO UPDATE SET settings = excluded.settings, updated_at = excluded.updated_at`,
  );
  const seed = connection.prepare<[number, string]>(
    'INSERT INTO account_overlay_settings (streamer_id, settings) VALUES (?, ?) ON CONFLICT DO NOTHING',
  );
  return {
    MY_SCREEN_SLOTS,
    normalizeAccountOverlaySettings,
    normalizeRankings,
    normalizeMyScreen,
    normalizeMyScreens,
    getAccountOverlaySettings(streamerId = null) {
      return normalizeAccountOverlaySettings(parseRecord(read.get(streamerId) ?? ''));
    },
    setAccountOverlaySettings(streamerId, settings) {
      if (streamerId === null || streamerId === undefined) return null;
      const record = normalizeAccountOverlaySettings(settings);
      write.run(streamerId, JSON.stringify(record));
      return record;
    },
    seedAccountOverlaySettings(streamerId, settings) {
      if (streamerId !== null) seed.run(streamerId, JSON.stringify(normalizeAccountOverlaySettings(settings)));
    },
  };
}
