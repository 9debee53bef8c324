import { unsentNamesIn } from '../../rules/live/unsent-names.ts';
import { MY_SCREEN_SLOTS, normalizeMyScreen } from '../../rules/overlay/my-screen.ts';
import { asList, asRecord, clamp, isRecord, numberOr } from '../../rules/values.ts';
import type { AccountOverlay } from './account-overlay.ts';
import type { Accounts } from './accounts.ts';
import type { Settings } from './settings.ts';
import { deletionTime, type SiteRow } from './sync-rows.ts';

/** What a pull brings for the account as a whole, in place of rows with ids. */
export type AccountParts = AccountOverlay & Accounts & Settings;

/** The five screens, which of them is live, and the looks of the rankings. Gives how many of them came. */
export function storeScreensAndRankings(db: AccountParts, streamerId: number, payload: SiteRow): number {
  const rows = asList(payload.my_screen);
  const activeSlot = asRecord(payload.my_screen_active).active_slot ?? null;
  const rankings = isRecord(payload.account_ranking) ? payload.account_ranking : null;
  if (rows.length === 0 && activeSlot === null && !rankings) return 0;

  const { myScreens, ...stored } = db.getAccountOverlaySettings(streamerId);
  const screens = rows.filter(isRecord);
  for (const row of screens) myScreens[slotOf(row.slot)] = normalizeMyScreen(deletionTime(row) ? null : row);
  db.setAccountOverlaySettings(streamerId, {
    rankings: rankings ?? stored.rankings,
    myScreens,
    myScreenActive: activeSlot === null ? stored.myScreenActive : slotOf(activeSlot),
  });
  return screens.length + (rankings ? 1 : 0);
}

function slotOf(value: unknown): number {
  return Math.round(clamp(numberOr(value, 0), 0, MY_SCREEN_SLOTS - 1));
}

/**
 * The streamer's names on the platforms: only those that changed are sent, and an empty one clears. One that the site
 * hasn't heard yet stays. One change.
 */
export function storeProfile(db: AccountParts, streamerId: number, profile: SiteRow): number {
  const unsent = unsentNamesIn(db.getSetting('profile_unsent'));
  const news: SiteRow = { ...profile, ...Object.fromEntries([...unsent.keys()].map((name) => [name, undefined])) };
  const { tiktokId, minecraftUsername, youtubeChannelId, kickChannel, kickRooms, twitchChannel } = news;
  const stored = db.getStreamerProfile(streamerId);
  db.updateStreamerProfile(streamerId, tiktokId ?? stored?.tiktokId, minecraftUsername ?? stored?.minecraftUsername);
  if (youtubeChannelId != null) db.updateStreamerYoutube(streamerId, youtubeChannelId);
  if (kickChannel != null) db.updateStreamerKick(streamerId, kickChannel, asRecord(kickRooms));
  if (twitchChannel != null) db.updateStreamerTwitch(streamerId, twitchChannel);
  return 1;
}

const SWITCHES = ['kick', 'twitch', 'cam', 'effects', 'pavlok', 'mobileTab', 'partner', 'partnerEntry'];

/** What the account may use. A switch that an older site doesn't know stays as it is, but for YouTube's. */
export function storeFeatures(db: AccountParts, features: SiteRow): void {
  for (const name of ['youtube', ...SWITCHES.filter((name) => features[name] != null)]) {
    db.setSetting(`feature_${name}`, features[name] ? '1' : '0');
  }
  if (Array.isArray(features.webGames)) db.setSetting('feature_webGames', JSON.stringify(features.webGames));
}
