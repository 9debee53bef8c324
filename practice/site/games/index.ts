import { mountGameArchives, mountGameReleases } from '../../pc-games/releases.ts';
import type { Site } from '../../site.ts';
import { mountFramePage } from './browser-games/frame-page.ts';
import { mountBrowserGames, mountGamePages } from './browser-games/index.ts';
import { mountMultiplayer } from './multiplayer/index.ts';
import { mountRoblox, mountRobloxGame } from './roblox.ts';
import { mountSendGames } from './send-games.ts';

/** Games that viewers reach into: on the streamer's computer, in a browser and on Roblox. */
export function mountGames(site: Site): void {
  const { open, app, realtime, data } = site;
  mountSendGames(app);
  mountGameReleases(app);
  mountGameArchives(open);

  mountGamePages(open);
  mountFramePage(open, data);
  mountBrowserGames(app, realtime, data);
  mountMultiplayer(site);

  mountRobloxGame(open);
  mountRoblox(app, data);
}
