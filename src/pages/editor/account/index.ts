import { onServerEvent } from '../frame/server-events.ts';
import { applyAccountAvatar, keepProfileFresh } from './profile.ts';

/** Who the streamer is: the account, and the names on the platforms and in the game. */
export { AccountButton, openSiteSetup } from './account-panel.tsx';
export { channelOf } from './profile.ts';
export { offeredSites, SITES } from './sites.ts';

export function startAccount(): void {
  keepProfileFresh();
  onServerEvent<{ avatarUrl?: string }>('avatarUpdate', ({ avatarUrl }) => avatarUrl && applyAccountAvatar(avatarUrl));
}
