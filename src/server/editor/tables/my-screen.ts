import type { Routes } from '../route.ts';

/** The streamer's own arrangements of overlays, one of them on stream. The site announces what has changed in them. */
export const myScreenRoutes: Routes = {
  'GET /api/web/my-screen': { failed: { error: 'my-screen unreachable' } },
  'GET /api/web/my-screen/slots': { failed: { error: 'my-screen unreachable' } },
  'PUT /api/web/my-screen': { failed: { error: 'save failed' } },
  'PUT /api/web/my-screen/active': { failed: { error: 'save failed' } },
};
