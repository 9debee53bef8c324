import { expect, test } from 'vitest';
import type { SetMismatch, SiteLiveStatus } from '../../../../../rules/editor/page.ts';
import { buttonState, dropOf, liveSites, NOTHING_KNOWN, returningSites } from '../live-state.ts';
import { statusFromSite, takeSiteStatus } from './site-status.ts';

const connected = [{ platform: 'tiktok' }] as const;
const set = { liveSetId: 7, liveSetName: '耐久' };

test.each<[answer: SiteLiveStatus, button: string, live: string, returning: string]>([
  [{}, 'idle', '', ''],
  [{ state: 'connected', connected, ...set }, 'live', 'tiktok', ''],
  [{ state: 'connected', platform: 'kick' }, 'live', 'kick', ''],
  [{ state: 'connected', platform: null, connected: null } as unknown as SiteLiveStatus, 'live', 'tiktok', ''],
  [{ state: 'connected', connected: [null, ...connected] } as unknown as SiteLiveStatus, 'live', 'tiktok', ''],
  [{ state: 'connecting', connected, platform: 'youtube' }, 'live', 'tiktok', 'youtube'],
  [{ state: 'reconnecting', connected }, 'connecting', '', 'tiktok'],
  // It goes on naming what was live.
  [{ state: 'disconnected', connected }, 'idle', '', ''],
  [{ state: 'error', connected, appPresent: true, appBroadcasting: false }, 'idle', '', ''],
  [{ state: 'disconnected', connected, appPresent: true, appBroadcasting: true, ...set }, 'program', '', ''],
  [{ state: 'connected', connected, appPresent: true, appBroadcasting: true }, 'live', 'tiktok', ''],
])('%o', (answer, button, live, returning) => {
  const state = takeSiteStatus(NOTHING_KNOWN, answer, 0);
  expect(buttonState(state, ['tiktok'])).toBe(button);
  expect([liveSites(state).join(), returningSites(state).join()]).toEqual([live, returning]);
});

test('of the games that do not fit, a name may be missing', () => {
  const mismatch = (told: object) => statusFromSite({ state: 'connected', gameMismatch: told as SetMismatch });
  expect(mismatch({ runningSetName: '歓迎' })).toMatchObject({
    gameMismatch: { runningSetName: '歓迎', actionSetName: '' },
  });
  // Nothing can be said of it.
  expect(mismatch({ actionSetId: 5 })).toMatchObject({ gameMismatch: null });
});

test('a drop is an alarm, and that the program takes over is none', () => {
  const live = takeSiteStatus(NOTHING_KNOWN, { state: 'connected', connected }, 0);
  expect(dropOf(takeSiteStatus(live, { state: 'disconnected', connected: [] }, 0))).toBe('lost');
  expect(dropOf(takeSiteStatus(live, { state: 'app_takeover', connected: [] }, 0))).toBeNull();
  expect(
    dropOf(takeSiteStatus(live, { state: 'disconnected', appPresent: true, appBroadcasting: true }, 0)),
  ).toBeNull();
});
