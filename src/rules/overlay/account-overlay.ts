import type { AccountOverlaySettings, RankBlock, Rankings } from '../records.ts';
import { cutText } from '../text.ts';
import { asRecord } from '../values.ts';
import { normalizeMyScreenActive, normalizeMyScreens } from './my-screen.ts';
import { RANKING, settingOf } from './overlay-settings.ts';

/** Whatever was stored or sent, complete and valid. */
export function normalizeAccountOverlaySettings(raw: unknown): AccountOverlaySettings {
  const source = asRecord(raw);
  return {
    rankings: normalizeRankings(source.rankings, source),
    myScreens: normalizeMyScreens(source.myScreens, source.myScreen),
    myScreenActive: normalizeMyScreenActive(source.myScreenActive),
  };
}

/**
 * `flat` is a record of the older form, with the gift ranking's settings among others at its top level. What it has
 * of them wins; the like and comment rankings take nothing from it.
 */
export function normalizeRankings(raw: unknown, flat?: unknown): Rankings {
  const { gift, like, comment } = asRecord(raw);
  return {
    gift: normalizeRankBlock({ ...asRecord(gift), ...asRecord(flat) }),
    like: normalizeRankBlock(like),
    comment: normalizeRankBlock(comment),
  };
}

/**
 * The ranking part of the overlay settings' table, read more strictly: a value of another type, such as a number
 * sent as text, gives the default.
 */
export function normalizeRankBlock(raw: unknown): RankBlock {
  const source = asRecord(raw);
  const block = Object.fromEntries(
    RANKING.map((row) => {
      const value = source[row.key];
      return [row.key, typeof value === typeof row.def ? settingOf(row, value) : row.def];
    }),
  );
  const { rankTitle } = source;
  return { ...block, rankTitle: typeof rankTitle === 'string' ? cutText(rankTitle, 40) : '' } as RankBlock;
}
