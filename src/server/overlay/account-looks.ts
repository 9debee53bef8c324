import { errorText } from '../../common/error-text.ts';
import type { Services } from '../services.ts';

const DONE = 'account_overlay_migrated';

/**
 * Older versions kept the looks of the rankings and the streamer's own screens in a slot of a set. Once in the life of a
 * database, the account gets those of the slot that is shown. What the member site has sent for the account stays.
 */
export function migrateAccountOverlayOnce(services: Pick<Services, 'account' | 'db' | 'log' | 'overlayData'>): void {
  try {
    migrate(services);
  } catch (error) {
    services.log.warn('migrate', `アカウント直下への移行に失敗（取り込みは続行）: ${errorText(error)}`);
  }
}

function migrate({ account, db, overlayData }: Parameters<typeof migrateAccountOverlayOnce>[0]) {
  if (account.LOCAL_STREAMER_ID === null || db.getSetting(DONE)) return;
  const setId = overlayData.resolveOverlaySetId();
  const slot = setId === null ? null : overlayData.resolveOverlayProfile(setId);
  const looks = slot && db.getOverlayProfileRawSettings(slot.id);
  db.together(() => {
    db.seedAccountOverlaySettings(account.LOCAL_STREAMER_ID, looks ?? {});
    db.setSetting(DONE, '1');
  });
  console.log(
    `[migrate] rankings/マイ画面をアカウント直下へ移行しました（seed: set=${setId ?? 'none'} profile=${slot?.id ?? 'none'}）`,
  );
}
