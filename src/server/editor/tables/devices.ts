import type { Routes, SiteRoute } from '../route.ts';

/** Its own service stands behind the site's. */
const SWITCHBOT: SiteRoute = { timeLimitMs: 20_000 };

/** Lamps and Roblox games that the member site reaches for the streamer. */
export const deviceRoutes: Routes = {
  'GET /api/web/switchbot/catalog': SWITCHBOT,
  'GET /api/web/switchbot/devices': SWITCHBOT,
  'GET /api/web/switchbot/scenes': SWITCHBOT,
  'GET /api/web/switchbot/config': SWITCHBOT,
  'POST /api/web/switchbot/config': SWITCHBOT,
  'POST /api/web/switchbot/config/clear': SWITCHBOT,

  'GET /api/web/roblox': {},
  'POST /api/web/roblox/code': {},
  'POST /api/web/roblox/unlink': {},
};
