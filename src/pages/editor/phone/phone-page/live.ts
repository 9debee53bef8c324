import { PLATFORMS, type Platform } from '../../../../rules/platforms.ts';
import { channelOf, offeredSites } from '../../account/index.ts';
import { doToggleService, live, liveSites } from '../../live/connection/index.ts';

/** How a site stands, for the phone page's own button. */
export interface SiteState {
  shown: boolean;
  hasId: boolean;
  /** The streamer's name there, or empty. */
  id: string;
  connected: boolean;
  /** A press is being carried out. */
  busy: boolean;
}

function __qvrLive(): Record<Platform, SiteState> {
  const states = PLATFORMS.map((site): [Platform, SiteState] => {
    const id = channelOf(site) ?? '';
    const connected = liveSites(live.value).includes(site);
    const busy = live.value.connecting?.site === site;
    return [site, { shown: offeredSites.includes(site), hasId: id !== '', id, connected, busy }];
  });
  return Object.fromEntries(states) as Record<Platform, SiteState>;
}

/** The site's buttons press `doToggleService`; its older ones know TikTok alone. */
export const liveNames = { __qvrLive, doToggleService, doToggleConnect: () => doToggleService('tiktok') };
