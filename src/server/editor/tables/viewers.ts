import type { Routes } from '../route.ts';

/** Who came to the streamer's broadcasts. The member site counts them. */
export const viewerRoutes: Routes = {
  'GET /api/web/viewers': {},
  'GET /api/web/viewers/memo/:id': {},
  'POST /api/web/viewers/memo/:id': {},
  'POST /api/web/viewers/manual-days': {},
  /** One viewer, or "review" and "more". */
  'GET /api/web/viewers/:id': {},
  'GET /api/web/clips/recordings': {},
};
